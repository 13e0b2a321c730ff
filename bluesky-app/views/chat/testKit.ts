/** What the browser tests of the chat screens share. */
import { vi } from "vitest";
import type { ChatMessage, ConvoView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import type { Api, ApiError } from "../../network/api.ts";
import { frames, makeAccount, makeDataLayer, makePluginService } from "../../ui/testKit.ts";
import type { Screen, ScreenCall } from "../../viewContext.ts";

export const me = makeAccount("me");
export const ana = makeAccount("ana", { displayName: "Ana" });
export const bo = makeAccount("bo", { displayName: "Bo" });

/** Sent one minute after the message before it; odd ones are Ana's. */
export function makeMessage(number: number, members: object = {}): ChatMessage {
  // Number 3 gives the id "m3", Ana as sender and 09:03 UTC; number 60 rolls over to 10:00. The
  // spread comes last, so a test can replace any field, the id included.
  return {
    $type: "chat.bsky.convo.defs#messageView",
    id: `m${number}`,
    rev: "",
    text: `Message ${number}`,
    sender: { did: number % 2 ? ana.did : me.did },
    sentAt: new Date(Date.UTC(2026, 0, 5, 9, number)).toISOString(),
    ...members,
  } as ChatMessage;
}
/** Newest first, as the service answers. */
export const makeMessages = (from: number, to: number): ChatMessage[] =>
  Array.from({ length: to - from + 1 }, (_, position) => makeMessage(to - position));

/**
 * The id is the "c" that `showScreen` passes as `convoId`; a test that gives another id here has
 * the screen looking for a conversation it doesn't find under "c".
 */
export const makeConvo = (members: object = {}): ConvoView =>
  ({
    id: "c",
    rev: "",
    members: [me, ana],
    muted: false,
    status: "accepted",
    unreadCount: 0,
    ...members,
  }) as ConvoView;

/**
 * `details` go into the group's kind, `members` onto the conversation around it. A `kind` given in
 * `members` replaces the whole kind, details included.
 */
export const makeGroup = (details: object = {}, members: object = {}): ConvoView =>
  makeConvo({
    members: [me, ana, bo],
    kind: {
      $type: "chat.bsky.convo.defs#groupConvo",
      name: "Friends",
      lockStatus: "unlocked",
      memberCount: 3,
      memberLimit: 50,
      ...details,
    },
    ...members,
  });

export const refuse = (error: string, message?: string): ApiError => createRefusal(400, { error, message });

export interface ShownScreen {
  root: HTMLElement;
  dataLayer: DataLayer;
  /**
   * Stands in for the router's `go`, so a test can see where the screen wanted to lead.
   */
  go: ReturnType<typeof vi.fn>;
  /** Leaves the screen and comes back to it. */
  showAgain: (action?: "advance" | "restore") => Promise<void>;
  leave: () => void;
}

/** Opens a screen for a reader who is signed in, over an `Api` of which the test gives the operations. */
export async function showScreen(
  view: Screen,
  operations: { [Name in keyof Api]?: unknown },
  context: object = {},
): Promise<ShownScreen> {
  // The empty log lets a screen that polls run without news; it stands before the spread, so a
  // test can give its own.
  const dataLayer = makeDataLayer({ getChatLogs: async () => ({ logs: [], cursor: "" }), ...operations });
  dataLayer.dataStore.$currentUser.set(me);
  const root = document.createElement("div");
  document.body.append(root);
  const go = vi.fn(async () => {});
  // Awaited before the first "page-show": a view attaches its listeners after its own awaits, and
  // an event sent earlier would go unheard.
  await view({
    root,
    params: { convoId: "c" },
    layout: null,
    router: { go },
    context: {
      isAuthenticated: true,
      auth: { requireAuth: async () => ({}), hasScope: async () => true },
      dataLayer,
      identityResolver: { resolveHandle: async () => null },
      pluginService: makePluginService(),
      chatNotificationService: null,
      ...context,
    },
  } as unknown as ScreenCall);
  const show = async (action: "advance" | "restore" = "advance") => {
    root.dispatchEvent(new CustomEvent("page-show", { detail: { scrollY: 0, action } }));
    await frames();
  };
  const leave = () => void root.dispatchEvent(new CustomEvent("page-hide"));
  await show();
  return {
    root,
    dataLayer,
    go,
    leave,
    // Without an action, `undefined` brings in the default "advance"; coming back through history
    // has to be asked for with "restore".
    showAgain: async (action) => {
      leave();
      await show(action);
    },
  };
}
