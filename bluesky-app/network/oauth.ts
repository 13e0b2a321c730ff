export { HandleNotFoundError } from "./atproto.ts";
export { migrateLegacySession } from "./oauth/accounts.ts";
export {
  formatErrorBody,
  getErrorCode,
  readErrorBody,
  refusesTokens,
  type SessionResponse,
} from "./oauth/answers.ts";
export {
  AuthServer,
  type AuthServerMetadata,
  CLIENT_ASSERTION_TYPE,
  clientAuthParams,
  fetchAuthServerMetadata,
  fetchResourceServerMetadata,
  type TokenResponse,
} from "./oauth/authServer.ts";
export {
  type OauthAccount,
  OauthClient,
  type OauthClientOptions,
} from "./oauth/client.ts";
export {
  type DPoPKeypair,
  DPoPKeyStore,
  loadOrGenerateDPoPKeypair,
  migrateDPoPKeypairFromLocalStorage,
} from "./oauth/dpopKeys.ts";
export { DPoPRequests } from "./oauth/dpopRequests.ts";
export {
  fetchFromServer,
  InvalidAuthUrlError,
  ServerUnreachableError,
  SignInNotOfferedError,
  TokenRefreshError,
} from "./oauth/errors.ts";
export {
  IN_FLIGHT_MAX_AGE_MS,
  IN_FLIGHT_PREFIX,
  type InFlightRecord,
  readInFlightRecord,
  removeStaleInFlightData,
} from "./oauth/inFlight.ts";
export { Session } from "./oauth/session.ts";
export { readSessionRecord, type SessionRecord } from "./oauth/sessionRecord.ts";
export { generateRandomString, sha256, signJWT } from "./oauth/signing.ts";
