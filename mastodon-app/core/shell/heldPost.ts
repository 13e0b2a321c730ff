import type { ComposeRequest } from "../state/sheetRequests.ts";
import { createKeyValueStorage } from "../storage/keyValueStorage.ts";
import { isRecord } from "../util/isRecord.ts";

const KEY = "composeWindow";

/** By what a compose window finds its post when it is loaded again: the post itself is handed over only once. */
export interface HeldPost {
  /** "id@server" of who writes it */
  account?: string | null;
  /** Of its draft */
  uid?: string;
  editedID?: string;
  answeredID?: string;
  quotedID?: string;
  replyMode?: ComposeRequest["replyMode"];
  /** What the client has written for the user to go on from, such as a name; alone it is no draft. */
  opening?: string;
}

const isHeldPost = (value: unknown): value is HeldPost => isRecord(value);
const getStorage = (holder: Window) => createKeyValueStorage(() => holder.sessionStorage);

/** Whoever opens a window notes it there, too: it may be loaded again before it has begun. */
export function noteHeldPost(
  request: ComposeRequest,
  uid: string | undefined,
  holder: Window = window,
): void {
  const { editStatus, replyToStatus, quoteStatus, replyMode, draftStatus } = request;
  const held: HeldPost = {
    account: globalThis.__ACCOUNT__,
    uid,
    editedID: editStatus?.id,
    answeredID: replyToStatus?.id,
    quotedID: quoteStatus?.id,
    replyMode,
    opening: draftStatus?.uid ? undefined : draftStatus?.status,
  };
  getStorage(holder).setJSON(KEY, held);
}

export const readHeldPost = () => getStorage(window).getJSON(KEY, isHeldPost);
export const forgetHeldPost = () => getStorage(window).del(KEY);
