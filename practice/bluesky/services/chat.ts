import type { ReferenceServers } from "../servers.ts";
import { type ChatMethod, conversationMethods } from "./chat/conversations.ts";
import { groupMethods } from "./chat/groups.ts";
import type { ChatStore } from "./chat/store.ts";
import { ChatViews } from "./chat/views.ts";
import { readCaller } from "./identity.ts";
import type { Routes } from "./router.ts";

/** The chat service; the data server forwards to it whoever names it in the proxy header. */
export function createChatRoutes(servers: ReferenceServers, serviceDid: string, store: ChatStore): Routes {
  const methods: Record<string, ChatMethod> = { ...conversationMethods, ...groupMethods };
  return Object.fromEntries(
    Object.entries(methods).map(([name, method]) => [
      `/xrpc/chat.bsky.${name}`,
      async (call) => {
        const caller = await readCaller(servers, serviceDid, call);
        return method({ ...call, caller, store, views: new ChatViews(servers, store, caller) });
      },
    ]),
  );
}
