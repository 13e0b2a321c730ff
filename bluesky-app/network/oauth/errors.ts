/** The server named an address that a browser must not be sent to. */
export class InvalidAuthUrlError extends Error {
  override name = "InvalidAuthUrlError";
}

/** The refresh token is refused: the account has to sign in again. */
export class TokenRefreshError extends Error {
  override name = "TokenRefreshError";
}

/** The account is known, but the server that keeps it, or signs it in, gives no useful answer. */
export class ServerUnreachableError extends Error {}

/** The account's server answers, but has no sign-in by OAuth, or none that this client can use. */
export class SignInNotOfferedError extends Error {}

/** Sends a request to an account's server; one that never got an answer names the server as the cause. */
export async function fetchFromServer(url: string | URL, options?: RequestInit): Promise<Response> {
  try {
    return await fetch(url, options);
  } catch (cause) {
    throw new ServerUnreachableError(cause instanceof Error ? cause.message : "No answer", { cause });
  }
}
