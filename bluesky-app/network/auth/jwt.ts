import { decodeBase64Url } from "../../core/utils/base64url.ts";

/** The claims of a JWT, unverified: this client only reads them. Null when the token does not decode. */
export function parseJwt(token: string): Record<string, unknown> | null {
  try {
    const [, payload, signature, ...rest] = token.split(".");
    if (payload === undefined || signature === undefined || rest.length > 0)
      throw new Error("Not three parts");
    return JSON.parse(new TextDecoder().decode(decodeBase64Url(payload)));
  } catch (error) {
    // Not the message: that of a parse failure quotes the token.
    console.error("Failed to decode JWT:", error instanceof Error ? error.name : "unknown error");
    return null;
  }
}
