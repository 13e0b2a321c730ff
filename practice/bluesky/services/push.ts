import { createECDH } from "node:crypto";
import type { ReferenceServers } from "../servers.ts";
import { readCaller } from "./identity.ts";
import type { Routes } from "./router.ts";

/** Takes registrations for push messages; sending one needs the browser maker's servers, which are not here. */
export function createPushRoutes(servers: ReferenceServers, serviceDid: string): Routes {
  const key = createECDH("prime256v1");
  const vapidPublicKey = key.generateKeys().toString("base64url");
  const devices = new Map<string, Set<string>>();
  const change =
    (isAdding: boolean): Routes[string] =>
    async (call) => {
      const did = await readCaller(servers, serviceDid, call);
      const { token } = await call.readJson();
      const tokens = devices.get(did) ?? new Set();
      if (isAdding) tokens.add(String(token));
      else tokens.delete(String(token));
      devices.set(did, tokens);
      return {};
    };
  return {
    "/.well-known/notif-service.json": () => ({ name: "Practice push", vapidPublicKey }),
    "/xrpc/app.bsky.notification.registerPush": change(true),
    "/xrpc/app.bsky.notification.unregisterPush": change(false),
  };
}
