export const customer = () => ({ name: 'MOX', id: '1' });
