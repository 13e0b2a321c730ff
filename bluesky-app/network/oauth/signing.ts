import { encodeBase64Url } from "../../core/utils/base64url.ts";

const ECDSA_P256_SHA256 = { name: "ECDSA", hash: "SHA-256" };

export function generateRandomString(byteLength: number): string {
  return encodeBase64Url(crypto.getRandomValues(new Uint8Array(byteLength)));
}

/** The base64url form of the SHA-256 digest of the text's UTF-8 bytes. */
export async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  return encodeBase64Url(new Uint8Array(digest));
}

/** A compact JWS, signed with ECDSA P-256 and SHA-256. */
export async function signJWT(header: object, payload: object, privateKey: CryptoKey): Promise<string> {
  const encoder = new TextEncoder();
  const signed = [header, payload]
    .map((part) => encodeBase64Url(encoder.encode(JSON.stringify(part))))
    .join(".");
  const signature = await crypto.subtle.sign(ECDSA_P256_SHA256, privateKey, encoder.encode(signed));
  return `${signed}.${encodeBase64Url(new Uint8Array(signature))}`;
}
