import type { Pool } from "pg";
import type { ReferenceServers } from "../servers.ts";
import { type Call, getLimit, getParameter, type Routes, ServiceError } from "./router.ts";

interface DirectoryEntry {
  did: string;
  handle?: string;
  pds?: string;
  signingKey?: string;
}

/** Which records link to a record or an account. */
function createBacklinkRoutes(pool: Pool): Routes {
  return {
    async "/xrpc/blue.microcosm.links.getBacklinks"(call) {
      const subject = getParameter(call, "subject");
      const source = getParameter(call, "source");
      const separator = source.indexOf(":");
      if (separator < 1)
        throw new ServiceError("InvalidRequest", "source must be a collection and a path, joined by a colon");
      const collection = source.slice(0, separator);
      const path = source
        .slice(separator + 1)
        .split(".")
        .filter(Boolean);
      const limit = getLimit(call, 16);
      const start = Number(call.query.get("cursor") ?? 0);
      const { rows } = await pool.query<{ uri: string; total: string }>(
        `select uri, count(*) over () as total from app_view.record
         where uri like '%/' || $1 || '/%' and json::jsonb #>> $2 = $3
         order by json::jsonb ->> 'createdAt' desc, uri limit $4 offset $5`,
        [collection, path, subject, limit, start],
      );
      const total = Number(rows[0]?.total ?? 0);
      return {
        total,
        records: rows.map(({ uri }) => {
          const [did, , rkey] = uri.slice("at://".length).split("/");
          return { did, collection, rkey };
        }),
        cursor: start + limit < total ? String(start + limit) : null,
      };
    },
  };
}

/** Records and identities from one place, wherever they are kept. */
function createCacheRoutes({ dataServer, directoryUrl }: ReferenceServers): Routes {
  async function ask(method: string, { query }: Call): Promise<unknown> {
    const response = await fetch(`${dataServer.url}/xrpc/${method}?${query}`);
    const body: Record<string, unknown> = await response.json();
    if (response.ok) return body;
    throw new ServiceError(String(body.error), String(body.message), response.status);
  }
  async function findEntry(did: string): Promise<DirectoryEntry> {
    const response = await fetch(`${directoryUrl}/${did}/data`);
    if (!response.ok) throw new ServiceError("DidNotFound", `Could not resolve ${did}`);
    const data: {
      alsoKnownAs?: string[];
      verificationMethods?: Record<string, string>;
      services?: Record<string, { endpoint: string }>;
    } = await response.json();
    return {
      did,
      handle: data.alsoKnownAs?.[0]?.replace("at://", ""),
      pds: data.services?.atproto_pds?.endpoint,
      signingKey: data.verificationMethods?.atproto?.replace("did:key:", ""),
    };
  }
  return {
    "/xrpc/com.atproto.repo.getRecord": (call) => ask("com.atproto.repo.getRecord", call),
    "/xrpc/com.atproto.identity.resolveHandle": (call) => ask("com.atproto.identity.resolveHandle", call),
    async "/xrpc/blue.microcosm.identity.resolveMiniDoc"(call) {
      const identifier = getParameter(call, "identifier");
      let did = identifier;
      if (!did.startsWith("did:")) {
        const query = new URLSearchParams({ handle: identifier });
        const resolved = await ask("com.atproto.identity.resolveHandle", { ...call, query });
        did = (resolved as { did: string }).did;
      }
      const { handle, pds, signingKey } = await findEntry(did);
      return { did, handle, pds, signing_key: signingKey };
    },
  };
}

export function createRecordRoutes(servers: ReferenceServers): Routes {
  return { ...createBacklinkRoutes(servers.appViewDatabase.pool), ...createCacheRoutes(servers) };
}
