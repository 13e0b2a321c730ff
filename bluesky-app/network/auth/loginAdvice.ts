import { TimeoutError } from "../../core/utils.ts";
import { HandleNotFoundError } from "../atproto.ts";
import { ServerUnreachableError, SignInNotOfferedError } from "../oauth.ts";
import { AuthError, InvalidUsernameError, LoginFailedError } from "./errors.ts";
import { isStorageFull, STORAGE_FULL_MESSAGE } from "./signInFailure.ts";

export function getLoginErrorMessage(error: unknown): string {
  if (error instanceof TimeoutError) return "Request timed out";
  if (error instanceof InvalidUsernameError) return "Invalid username";
  if (error instanceof AuthError) return "Authorization failed";
  console.error(error);
  return "Failed to sign in";
}

function getRefusalAdvice({ status, reason }: LoginFailedError): string | null {
  if (reason === "AuthFactorTokenRequired") {
    return "This account also asks for a code by email. Sign in with an app password instead.";
  }
  if (reason === "AccountTakedown") return "This account has been taken down by its server.";
  if (status === 400 || status === 401)
    return "That username and password don't match. Check both and try again.";
  if (status === 429) return "Too many attempts. Wait a few minutes, then try again.";
  if (status >= 500) return "Your account's server has a problem right now. Try again in a few minutes.";
  return null;
}

/**
 * An email address leads to no server. A space that a phone's keyboard has added, or a mark for the direction of
 * writing that was copied along, can't be seen.
 */
function getUnknownUsernameAdvice(typed: string): string {
  if (/\s/.test(typed)) return "There's a space in that username. Remove it, then try again.";
  if (/\p{Cf}/u.test(typed))
    return "There's a hidden character in that username. Type it instead of pasting it.";
  if (/[^@]@/.test(typed)) return "Signing in by email doesn't work here. Use your username instead.";
  return "There's no account with that username. Check the spelling.";
}

/** What went wrong in the user's terms and what they can do about it, to stand beside the message. */
export function getLoginErrorAdvice(error: unknown, typedUsername = ""): string | null {
  if (isStorageFull(error)) return STORAGE_FULL_MESSAGE;
  if (!navigator.onLine) return "You're offline. Check your connection, then try again.";
  if (error instanceof LoginFailedError) return getRefusalAdvice(error);
  if (error instanceof InvalidUsernameError || error instanceof HandleNotFoundError) {
    return getUnknownUsernameAdvice(typedUsername);
  }
  if (error instanceof ServerUnreachableError) {
    return "Your account's server isn't answering. Try again in a few minutes.";
  }
  if (error instanceof SignInNotOfferedError) {
    return "Your account's server doesn't offer the kind of sign-in that this app needs.";
  }
  if (error instanceof TimeoutError) return "The answer took too long. Try again in a moment.";
  // The platform reports every request that never got an answer this way.
  if (error instanceof TypeError)
    return "The network can't be reached. Check your connection, then try again.";
  return null;
}
