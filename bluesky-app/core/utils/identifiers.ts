const DID = /^did:(?:plc|web):[a-zA-Z0-9._%:-]+$/;
const HANDLE =
  /^(?:[a-zA-Z0-9](?:[a-zA-Z0-9-]{0,61}[a-zA-Z0-9])?\.)+[a-zA-Z](?:[a-zA-Z0-9-]{0,61}[a-zA-Z0-9])?$/;
const NSID = /^[a-zA-Z][a-zA-Z0-9-]*(?:\.[a-zA-Z][a-zA-Z0-9-]*){2,}$/;
const RKEY = /^[a-zA-Z0-9._~:-]{1,512}$/;

export function isValidDid(value: unknown): value is string {
  return typeof value === "string" && DID.test(value);
}
export function isValidHandle(value: unknown): value is string {
  return typeof value === "string" && value.length <= 253 && HANDLE.test(value);
}
export function isValidNsid(value: unknown): value is string {
  return typeof value === "string" && NSID.test(value);
}
export function isValidRkey(value: unknown): value is string {
  return typeof value === "string" && value !== "." && value !== ".." && RKEY.test(value);
}

/** Numbers things within one page: 0, 1, 2 and so on. */
export class SimpleUUID {
  #next = 0;

  create(): number {
    return this.#next++;
  }
}
