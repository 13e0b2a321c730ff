export { HandleNotFoundError } from "./atproto.ts";
export { migrateLegacySession } from "./oauth/accounts.ts";
export {
  AuthServer,
  type AuthServerMetadata,
  CLIENT_ASSERTION_TYPE,
  clientAuthParams,
  fetchAuthServerMetadata,
  fetchFromServer,
  fetchResourceServerMetadata,
  ServerUnreachableError,
  type TokenResponse,
} from "./oauth/authServer.ts";
export {
  InvalidAuthUrlError,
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
export {
  DPoPRequests,
  formatErrorBody,
  readErrorBody,
  refusesTokens,
  type SessionResponse,
} from "./oauth/dpopRequests.ts";
export {
  hasInFlightRecord,
  IN_FLIGHT_MAX_AGE_MS,
  IN_FLIGHT_PREFIX,
  removeStaleInFlightData,
} from "./oauth/inFlight.ts";
export { readSessionRecord, Session, type SessionRecord, TokenRefreshError } from "./oauth/session.ts";
export { generateRandomString, sha256, signJWT } from "./oauth/signing.ts";
