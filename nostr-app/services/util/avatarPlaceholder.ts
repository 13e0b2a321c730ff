import { BoundedMap } from "./boundedMap.ts";

/** Pictures by public key. */
export const PUBKEY_GRADIENT_CACHE = new BoundedMap<string, string>({ maxSize: 1000 });

/** Six digits of a key each, as numbers of two digits. */
function readDigits(chunk: string): [number, number, number] {
  const read = (start: number) => Number.parseInt(chunk.slice(start, start + 2), 16) || 0;
  return [read(0), read(2), read(4)];
}

function draw(pubkey: string): string {
  const digits = pubkey.replace(/[^0-9a-f]/gi, "").padEnd(2, "0");
  const chunks = Array.from({ length: 11 }, (_, index) => digits.slice(index * 6, index * 6 + 6));
  const [first = "", second = "", ground = "", ...seeds] = chunks;
  const spots = seeds.map((seed, index) => {
    const [x, y, size] = readDigits(seed);
    const color = `#${index % 2 === 0 ? first : second}`;
    const id = `grad${index}-${digits}`;
    return `<radialGradient id="${id}" cx="${x % 100}%" cy="${y % 100}%" r="${(size % 35) + 30}%">
<stop offset="0%" stop-color="${color}" stop-opacity="1"/><stop offset="100%" stop-color="${color}" stop-opacity="0"/>
</radialGradient><rect width="100" height="100" fill="url(#${id})"/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100" viewBox="0 0 100 100">
<rect width="100" height="100" fill="#${ground}" fill-opacity="0.3"/>${spots.join("")}</svg>`;
}

/** The picture of somebody without one: soft spots of colour, always the same for the same key. */
export function generateAvatarPlaceholder(pubkey: string): string {
  const known = PUBKEY_GRADIENT_CACHE.get(pubkey);
  if (known) return known;
  const address = `data:image/svg+xml;base64,${btoa(draw(pubkey))}`;
  PUBKEY_GRADIENT_CACHE.set(pubkey, address);
  return address;
}
