import { createServiceJwt, verifyJwt } from "@atproto/xrpc-server";
import type { ReferenceServers } from "../servers.ts";
import { type Call, ServiceError } from "./router.ts";

/** Who calls, according to the token that the data server has signed for this service and this method. */
export async function readCaller(
  servers: ReferenceServers,
  audiences: string | string[],
  { headers, path }: Call,
): Promise<string> {
  const token = headers.authorization?.replace(/^Bearer /, "");
  if (!token) throw new ServiceError("AuthMissing", "Authentication Required", 401);
  const method = path.slice("/xrpc/".length);
  try {
    const payload = await verifyJwt(token, null, method, async (issuer) => {
      const response = await fetch(`${servers.directoryUrl}/${issuer}/data`);
      const data: { verificationMethods: { atproto: string } } = await response.json();
      return data.verificationMethods.atproto;
    });
    if (![audiences].flat().includes(payload.aud.replace(/#.*/, "")))
      throw new Error("jwt audience does not match service did");
    return payload.iss.replace(/#.*/, "");
  } catch (error) {
    throw new ServiceError("BadJwt", error instanceof Error ? error.message : String(error), 401);
  }
}

/** Asks the app view as this person sees it. */
export async function askAppView<Answer>(
  { dataServer, appView, identities }: ReferenceServers,
  did: string,
  method: string,
  query: URLSearchParams,
): Promise<Answer> {
  const keypair = await dataServer.ctx.actorStore.keypair(did);
  const token = await createServiceJwt({ iss: did, aud: identities.appViewDid, lxm: method, keypair });
  const response = await fetch(`http://localhost:${appView.ctx.cfg.port}/xrpc/${method}?${query}`, {
    headers: { authorization: `Bearer ${token}` },
  });
  if (!response.ok)
    throw new Error(`The app view refused ${method}: ${response.status} ${await response.text()}`);
  return response.json() as Promise<Answer>;
}
