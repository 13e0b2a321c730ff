/** An HTTP answer; `data` is the parsed body where somebody has read it already. */
export type SessionResponse = Response & { data?: unknown };

/** The server's name for what is wrong, such as "invalid_grant". */
export function getErrorCode(body: unknown): string | null {
  if (typeof body !== "object" || body === null || !("error" in body)) return null;
  return typeof body.error === "string" ? body.error : null;
}

/** The body of a refused request: parsed where it is JSON, else its text. */
export async function readErrorBody(response: SessionResponse): Promise<unknown> {
  if (response.data !== undefined) return response.data;
  const text = await response.text();
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function formatErrorBody(body: unknown): string {
  return typeof body === "string" ? body : JSON.stringify(body);
}

/** Names of errors that say nothing about the tokens: the client's own host was down, or the proof was off. */
const ERRORS_BESIDE_THE_TOKENS = ["invalid_client_metadata", "invalid_dpop_proof", "use_dpop_nonce"];

/** Whether the server itself refuses the tokens; a gateway, or a network that asks for a sign-in, has no say. */
export function refusesTokens({ status }: Response, body: unknown): boolean {
  const code = getErrorCode(body);
  return (status === 400 || status === 401) && code !== null && !ERRORS_BESIDE_THE_TOKENS.includes(code);
}
