export {
  type DidDocument,
  didDocReferencesHandle,
  findServiceEndpointInDidDoc,
  getServiceEndpointFromDidDoc,
  PDS_SERVICE_ID,
  resolveDid,
} from "./atproto/didDocument.ts";
export { getDidWebOrigin } from "./atproto/didWeb.ts";
export { HandleNotFoundError } from "./atproto/errors.ts";
export {
  type HandleProvider,
  type IdentityEndpoint,
  resolveHandle,
  resolveIdentity,
  resolveIdentityEndpoint,
} from "./atproto/handles.ts";
export {
  getServiceEndpointForHandle,
  IdentityResolver,
  type IdentityResolverOptions,
} from "./atproto/identityResolver.ts";
export {
  base32Decode,
  base32Encode,
  cborEncodeValue,
  cborTypeAndArg,
  computeRecordCid,
} from "./atproto/recordCid.ts";
export { generateTid, getTimestampFromRkey } from "./atproto/tid.ts";
