import { isEmail } from "../util/urlTests.ts";

/** As people and services write them: with a blank copied along, and codes in the capitals of their QR code. */
function readAddress(text = ""): string {
  const address = text.trim();
  return /^lnurl/i.test(address) ? address.toLowerCase() : address;
}

/** Where a profile wants its money: an address goes before a code, whichever of the two fields holds it. */
export function getLightningAddressFromProfile(profile: {
  lud16?: string;
  lud06?: string;
}): string | undefined {
  const [lud16, lud06] = [readAddress(profile.lud16), readAddress(profile.lud06)];
  return [lud16, lud06].find(isEmail) ?? [lud06, lud16].find((text) => text.startsWith("lnurl"));
}

/** The field of a profile that holds such a text; none for what is neither an address nor a code. */
export function getLightningField(text: string): "lud16" | "lud06" | undefined {
  const address = readAddress(text);
  if (isEmail(address)) return "lud16";
  return address.startsWith("lnurl") ? "lud06" : undefined;
}

/** The content of a profile that wants its money there, or none. What others would pay in its place goes. */
export function setLightningAddress(content: Record<string, unknown>, text: string): Record<string, unknown> {
  const address = readAddress(text);
  const field = getLightningField(address);
  if (field === "lud16") return { ...content, lud16: address };
  const { lud16, lud06, ...others } = content;
  return field ? { ...others, lud06: address } : others;
}
