/*
 * Gathers the network operations into one class over a single XrpcClient. Feed and people
 * operations are built at once; those for records, chat and services stand here as names and come
 * from modules loaded through a dynamic import. The constructor makes the client, hands it to the
 * generated base class and copies its settings to the instance, so that operations and instance
 * share one session.
 */
import { classWith } from "../core/utils.ts";
import { type ApiOptions, type ApiSession, buildAcceptLabelersHeader, XrpcClient } from "./api/core.ts";
import { createFeedOperations } from "./api/feeds.ts";
import { operationsLater } from "./api/operationsLater.ts";
import { createPeopleOperations } from "./api/people.ts";

export type { OutgoingMessage } from "./api/chat.ts";
export {
  type ApiOptions,
  type ApiResponse,
  type ApiSession,
  PublicSession,
  type RequestOptions,
} from "./api/core.ts";
export {
  ApiError,
  askUntilAnswered,
  explainFailure,
  explainSuspension,
  explainWayOut,
  getRetryDelayMs,
  getServerMessage,
  isNotOffered,
  isPassing,
  isRecordNotFound,
  isUnanswered,
  markUnanswered,
  RETRY_AFTER_MS,
  SignedOutError,
  waitToAskAgain,
} from "./api/failures.ts";
export type { Page } from "./api/feeds.ts";
export { loadNeededModule } from "./api/neededModule.ts";
export { operationsLater } from "./api/operationsLater.ts";
export type { ChatUnreadCounts, PushRegistration, SessionInfo } from "./api/people.ts";
export type { BlobRef, RecordRef, StoredRecord } from "./api/records.ts";
export type { GifPage, VideoUploadLimits } from "./api/services.ts";

/**
 * The names given to operationsLater have to be known before the module behind them is loaded, so
 * a new operation in one of those modules needs its name added here too. Where two groups share a
 * name, the later spread wins.
 */
const createOperations = (xrpc: XrpcClient) => ({
  ...createFeedOperations(xrpc),
  ...createPeopleOperations(xrpc),
  ...operationsLater(
    [
      "createLikeRecord",
      "deleteLikeRecord",
      "createRepostRecord",
      "deleteRepostRecord",
      "createFollowRecord",
      "deleteFollowRecord",
      "blockActor",
      "unblockActor",
      "createListItemRecord",
      "deleteListItemRecord",
      "blockModList",
      "unblockModList",
      "createListRecord",
      "putListRecord",
      "putProfileRecord",
      "deletePost",
      "applyWrites",
      "uploadBlob",
      "getProfileRecord",
      "getListRecord",
      "getRecord",
      "findRecord",
      "getRepost",
      "getReposts",
      "getListItems",
    ],
    () => import("./api/records.ts"),
    ({ createRecordOperations }) => createRecordOperations(xrpc),
  ),
  ...operationsLater(
    [
      "listConvos",
      "getConvo",
      "getConvoMembers",
      "getMessages",
      "getConvoAvailability",
      "getConvoForMembers",
      "getChatLogs",
      "getChatActorStatus",
      "getJoinLinkPreviews",
      "sendMessage",
      "acceptConvo",
      "leaveConvo",
      "muteConvo",
      "unmuteConvo",
      "markConvoAsRead",
      "addMessageReaction",
      "removeMessageReaction",
      "createGroupChat",
      "requestJoinGroupChat",
    ],
    () => import("./api/chat.ts"),
    ({ createChatOperations }) => createChatOperations(xrpc),
  ),
  ...operationsLater(
    [
      "serviceRequest",
      "getServiceAuthToken",
      "getVideoUploadLimits",
      "uploadVideoBlob",
      "getVideoJobStatus",
      "_gifServiceRequest",
      "searchGifs",
      "getFeaturedGifs",
    ],
    () => import("./api/services.ts"),
    ({ createServiceOperations }) => createServiceOperations(xrpc),
  ),
});

/** Every call to the network, as an operation with a name. */
export class Api extends classWith(createOperations) {
  static readonly buildAcceptLabelersHeader = buildAcceptLabelersHeader;

  readonly isAuthenticated: boolean;
  readonly session: ApiSession;
  readonly onTokenRefreshError: ApiOptions["onTokenRefreshError"] | null;
  readonly bskyAppViewServiceDid: string;
  readonly chatAppViewServiceDid: string;
  readonly request: XrpcClient["request"];

  /**
   * The client has to exist before super, which builds the operations around it, and `this` can't
   * be touched until super has returned.
   */
  constructor(session: ApiSession | null, options: ApiOptions = {}) {
    const xrpc = new XrpcClient(session, options);
    super(xrpc);
    this.isAuthenticated = xrpc.isAuthenticated;
    // Taken from the client and not from the argument: for a null session the client puts a
    // PublicSession in its place, so this is never null.
    this.session = xrpc.session;
    this.onTokenRefreshError = xrpc.onTokenRefreshError;
    this.bskyAppViewServiceDid = xrpc.bskyAppViewServiceDid;
    this.chatAppViewServiceDid = xrpc.chatAppViewServiceDid;
    // The arrow function keeps the client as the receiver. Copied over as a bare method, request
    // would run with the Api as `this` and fail at the client's private #requestOnce.
    this.request = (nsid, requestOptions) => xrpc.request(nsid, requestOptions);
  }
}
