const LETTERS = "234567abcdefghijklmnopqrstuvwxyz";
const LENGTH = 13;

/** A record key that sorts by its time. */
export function encodeRecordKey(timeUs: number): string {
  let value = BigInt(timeUs) << 10n;
  let key = "";
  for (let place = 0; place < LENGTH; place++) {
    key = LETTERS[Number(value % 32n)] + key;
    value /= 32n;
  }
  return key;
}
