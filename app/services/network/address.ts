/** Tells whether this is an address of a local network: 10.*, 172.16.* to 172.31.*, 192.168.* */
export function isPrivateAddress(address: string) {
  const parts = address.split('.');
  if (address.includes(':') || parts.length !== 4) return false;
  const [first, second = 0] = parts.map(Number);
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
}
