import { join } from "node:path";
import { installGate } from "../shared/gate.ts";
import { getServicesDid } from "./ports.ts";
import type { ReferenceServers } from "./servers.ts";
import { createCardRoutes } from "./services/cards.ts";
import { ChatStore } from "./services/chat/store.ts";
import { createChatRoutes } from "./services/chat.ts";
import { createFeedRoutes } from "./services/feeds.ts";
import { createGifRoutes } from "./services/gifs.ts";
import { createImageRoutes } from "./services/images.ts";
import { createPluginRoutes } from "./services/plugins.ts";
import { createPushRoutes } from "./services/push.ts";
import { createRecordRoutes } from "./services/records.ts";
import { type Routes, serveRoutes } from "./services/router.ts";
import { createSearchRoutes } from "./services/search.ts";
import { createVideoRoutes } from "./services/video.ts";

export interface PracticeServices {
  chats: ChatStore;
  stop(): Promise<void>;
}

function createIdentityRoutes(did: string, endpoint: string): Routes {
  const roles = [
    ["#bsky_fg", "BskyFeedGenerator"],
    ["#bsky_chat", "BskyChatService"],
    ["#bsky_notif", "BskyNotificationService"],
  ];
  return {
    "/.well-known/did.json": () => ({
      "@context": ["https://www.w3.org/ns/did/v1"],
      id: did,
      service: roles.map(([id, type]) => ({ id, type, serviceEndpoint: endpoint })),
    }),
  };
}

/** The services that the network has beside its reference servers, all behind one port. */
export async function startServices(folder: string, servers: ReferenceServers): Promise<PracticeServices> {
  const { ports } = servers;
  const did = getServicesDid(ports);
  const endpoint = `http://localhost:${ports.services}`;
  const chats = new ChatStore(join(folder, "chats.json"));
  const { pool } = servers.appViewDatabase;
  const server = await serveRoutes(
    {
      ...createIdentityRoutes(did, endpoint),
      ...createFeedRoutes(pool, did),
      ...createPluginRoutes(),
      ...createSearchRoutes(pool),
      ...createRecordRoutes(servers),
      ...createChatRoutes(servers, did, chats),
      ...createPushRoutes(servers, did),
      ...createCardRoutes(endpoint),
      ...createGifRoutes(ports.services),
      ...createImageRoutes(servers),
      ...createVideoRoutes(servers, did),
    },
    ports.services,
  );
  installGate(server);
  return {
    chats,
    stop: () =>
      new Promise((resolve) => {
        chats.flush();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
