export const docImageCapture = () => ({ checkOrder: ['status'], showInstructions: false });
