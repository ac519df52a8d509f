/** This app does not read these lists. They stay, because configurations can contain them. */
export const changeConfiguration = () => ({ blackList: [], whiteList: [] });
