export const extraServices = () => ({ dialogs: {}, rules: {}, cameraScan: false });
