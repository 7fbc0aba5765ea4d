export const toHex = (value: number) => value.toString(16).padStart(2, '0');
