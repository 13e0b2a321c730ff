import { now } from "../../core/utils/serverClock.ts";

const TID_ALPHABET = "234567abcdefghijklmnopqrstuvwxyz";
const TID_LENGTH = 13;
/** The last two characters hold nothing but the clock identifier. */
const TIMESTAMP_LENGTH = 11;

let lastMicroseconds = 0;

/** A new record key. Keys of one page always increase, also within a millisecond or when the clock steps back. */
export function generateTid(): string {
  lastMicroseconds = Math.max(now() * 1000, lastMicroseconds + 1);
  const [random = 0] = crypto.getRandomValues(new Uint16Array(1));
  let value = (BigInt(lastMicroseconds) << 10n) | BigInt(random & 1023);
  let tid = "";
  for (let position = 0; position < TID_LENGTH; position++) {
    tid = TID_ALPHABET.charAt(Number(value & 31n)) + tid;
    value >>= 5n;
  }
  return tid;
}

/** The microseconds since the epoch that a record key holds; null when it is no time-ordered key. */
export function getTimestampFromRkey(rkey: string): number | null {
  const digits = [...rkey.replaceAll("-", "")].map((character) => TID_ALPHABET.indexOf(character));
  if (digits.length !== TID_LENGTH || digits.includes(-1)) return null;
  return digits.slice(0, TIMESTAMP_LENGTH).reduce((value, digit) => value * 32 + digit, 0);
}
