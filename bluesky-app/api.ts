import { ServiceApi } from "./api/services.ts";

export type { ChatUnreadCounts, OutgoingMessage } from "./api/chat.ts";
export {
  ApiError,
  type ApiOptions,
  type ApiResponse,
  type ApiSession,
  PublicSession,
  type RequestOptions,
  SignedOutError,
} from "./api/core.ts";
export type { Page } from "./api/feeds.ts";
export type { PushRegistration } from "./api/people.ts";
export type { BlobRef, RecordRef, SessionInfo, StoredRecord } from "./api/records.ts";
export type { GifPage, VideoUploadLimits } from "./api/services.ts";

/** Every call to the network: each family of operations, in `api/`, builds on the one before. */
export class Api extends ServiceApi {}
