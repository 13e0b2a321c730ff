import * as AtprotoSchemas from "@atcute/atproto";
import * as BlueskySchemas from "@atcute/bluesky";
import { Api, type ApiOptions, type ApiSession } from "../api.ts";

export const ANA = "did:plc:ana2222222222222222222222";
export const DATA_SERVER = "https://pds.example.com";

interface Schema {
  "~standard": { validate(value: unknown): { issues?: unknown } };
}
/**
 * A Standard Schema result without issues is a success. The result is read at once, so the schema
 * has to validate synchronously.
 */
const is = (schema: Schema, value: unknown) => !schema["~standard"].validate(value).issues;

interface MethodSchema {
  nsid: string;
  type: "xrpc_query" | "xrpc_procedure";
  params: { shape: Record<string, Schema> } | null;
  input?: { type: "lex"; schema: Schema } | { type: "blob" } | null;
}

const methods = new Map<string, MethodSchema>();
const records = new Map<string, Schema>();
for (const module of [...Object.values(AtprotoSchemas), ...Object.values(BlueskySchemas)]) {
  if (!("mainSchema" in module)) continue;
  const schema: unknown = module.mainSchema;
  // Both casts are views of the same value; its type member decides which of them holds before
  // anything deeper is read.
  const method = schema as MethodSchema;
  const record = schema as { type: string; object: Schema & { shape: { $type: { expected: string } } } };
  if (method.type === "xrpc_query" || method.type === "xrpc_procedure") methods.set(method.nsid, method);
  if (record.type === "record") records.set(record.object.shape.$type.expected, record.object);
}

/** Whether a server would store the record, by its type's published schema. */
export function isValidRecord(record: { $type: string }): boolean {
  // A type that no schema was collected for counts as invalid.
  const schema = records.get(record.$type);
  return Boolean(schema && is(schema, record));
}

/** What the method's published schema finds wrong with a request; null when a server would take it. */
export function faultOf(request: SentCall): string | null {
  const method = methods.get(request.nsid);
  if (!method) return `no such method: ${request.nsid}`;
  if (request.method !== (method.type === "xrpc_query" ? "GET" : "POST")) return "wrong HTTP method";
  const shape = method.params?.shape ?? {};
  // keys() gives a repeated name once for each of its values, so the Set keeps a list from being
  // checked several times.
  for (const name of new Set(request.query.keys())) {
    const values = request.query.getAll(name);
    // For limit=30 the readings are ["30"], "30", 30 and false, and it is enough that the schema
    // takes one of them.
    const [text = ""] = values;
    // The query's texts stand for lists, numbers and booleans too.
    const readings = [values, text, /^\d+$/.test(text) ? Number(text) : text, text === "true"];
    const schema = shape[name];
    if (!schema) return `unknown parameter: ${name}`;
    if (!readings.some((reading) => is(schema, reading))) return `wrong value of ${name}: ${text}`;
  }
  for (const [name, schema] of Object.entries(shape)) {
    // An optional parameter's schema takes undefined, so one that refuses it belongs to a required
    // parameter.
    if (!request.query.has(name) && !is(schema, undefined)) return `missing parameter: ${name}`;
  }
  // Blobs and methods without input end here, as there is no JSON body to hold against a schema.
  if (method.input?.type !== "lex") return null;
  if (!is(method.input.schema, request.json)) return "wrong body";
  const { collection = "", record } = request.json as { collection?: string; record?: object };
  if (!record) return null;
  // The general body schema doesn't look into the record, so its collection picks the schema for
  // that. A $type in the record itself goes before the added one, and an unknown collection counts
  // as a wrong record.
  const schema = records.get(collection);
  // The data server adds a missing type.
  return schema && is(schema, { $type: collection, ...record }) ? null : "wrong record";
}

export interface SentCall {
  nsid: string;
  method: string;
  url: string;
  query: URLSearchParams;
  headers: Headers;
  body: unknown;
  /** The body read as JSON. */
  json: unknown;
  options: RequestInit;
}

/** An `Api` over a session whose data server is `answer`; calls are recorded in the order in which they went out. */
export function connect(
  answer: (call: SentCall) => Response | Promise<Response> = () => Response.json({}),
  options: ApiOptions = {},
): { api: Api; sent: SentCall[] } {
  const sent: SentCall[] = [];
  const session: ApiSession = {
    did: ANA,
    serviceEndpoint: DATA_SERVER,
    async fetch(url, requestOptions = {}) {
      const { pathname, searchParams } = new URL(url);
      const { body = null, method = "GET", headers } = requestOptions;
      // Only a text body is parsed; for a Blob or no body json stays undefined.
      const call: SentCall = {
        nsid: pathname.replace("/xrpc/", ""),
        method,
        url,
        query: searchParams,
        headers: new Headers(headers),
        body,
        json: typeof body === "string" ? JSON.parse(body) : undefined,
        options: requestOptions,
      };
      // Recorded before it is answered, so a call whose answer throws or never comes is in the
      // list too.
      sent.push(call);
      return answer(call);
    },
  };
  return { api: new Api(session, options), sent };
}
