export const changeConfiguration = () => ({ blackList: [], whiteList: [] });
