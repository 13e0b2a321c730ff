import { MastoHttpError, type MastoHttpErrorProps, MastoTimeoutError, MastoUnexpectedError } from "masto";
import { BaseHttp } from "masto/adapters/http/index.js";
import { SerializerNativeImpl } from "masto/adapters/serializers/index.js";
import type { HttpRequestParams, HttpResponse, Serializer } from "masto/interfaces/index.js";
import { attempt } from "../util/attempt.ts";
import { isPlainObject } from "../util/isPlainObject.ts";
import { isRecord } from "../util/isRecord.ts";
import { askUntilBack } from "../util/leftPage.ts";
import { limitAnswer } from "../util/limitAnswer.ts";
import "../util/gapFillers.ts";
import { amendRecord } from "./amendRecord.ts";
import { awaitWhole } from "./awaitWhole.ts";
import { type Answer, takeEarlyAnswer } from "./earlyAnswers.ts";
import { keepAskedID } from "./keepAskedID.ts";
import { leaveOutDamaged } from "./leaveOutDamaged.ts";
import { noteAccount } from "./newestAccounts.ts";
import { noteRateLimit } from "./rateLimits.ts";

const TIMEOUT_MS = 120_000;
export const UPLOAD_TIMEOUT_MS = 600_000;

/** A single post or account, which is also asked for when nobody has pressed anything */
const RECORD = /^\/api\/v1\/(statuses|accounts)\/[^/]+$/;
const LONGEST_RECORD = 1_000_000;
/** Room for a thread of some thousand answers */
const LONGEST_LIST = 20_000_000;

/** Thrown when a server shows something only to people who are signed in there, and the page isn't. */
export class VisitorRefusedError extends MastoHttpError {}
/** Servers differ in what they answer then. */
const VISITOR_REFUSALS = [401, 422];

export interface RestAccess {
  /** Gives the token to send with a request, if any; throws when there is no right to speak any more. */
  getToken(): string | undefined;
  /** Called when the server refuses a token; `getToken` then gives it no more if it is worth nothing. */
  onRefused?(token: string): Promise<void>;
}

const serializer: Serializer = new SerializerNativeImpl();

/** The kit's name for each member that a server has sent. It would work out the same names for every post anew. */
const memberNames = new Map<string, string>();
const MAX_NAMES = 2000;
const INDEX = /^\d{1,3}$/;
const PLAIN_NAME = /^[a-z]+(_[a-z]+)*$/;

const nameMember = (name: string): string | undefined =>
  PLAIN_NAME.test(name)
    ? name.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())
    : Object.keys(serializer.deserialize<object>("json", JSON.stringify({ [name]: 0 })))[0];

function getMemberName(name: string): string {
  let known = memberNames.get(name);
  if (known === undefined) {
    known = nameMember(name) ?? name;
    if (memberNames.size < MAX_NAMES) memberNames.set(name, known);
  }
  return known;
}

function renameMembers(value: unknown, server: string): unknown {
  if (Array.isArray(value)) return value.map((member) => renameMembers(member, server));
  if (!isRecord(value)) return value;
  const names = Object.keys(value);
  // So some servers write a list from which they have left entries out.
  if (names.length > 0 && names.every((name) => INDEX.test(name)))
    return renameMembers(Object.values(value), server);
  const renamed: Record<string, unknown> = {};
  for (const name of names) {
    // To set this one would change what the object is.
    if (name !== "__proto__") renamed[getMemberName(name)] = renameMembers(value[name], server);
  }
  amendRecord(renamed);
  if ("acct" in renamed) noteAccount(server, renamed);
  return renamed;
}

function readAnswer<Answer>(text: string, server: string): Answer;
function readAnswer(text: string, server: string): unknown {
  const answer = attempt(() => renameMembers(JSON.parse(text), server));
  // The kit says what is wrong.
  return answer === null ? serializer.deserialize("json", text) : answer;
}

/**
 * Sends the requests of the REST client. Every answer that is no success becomes a `MastoHttpError` with its status.
 */
export class RestHttp extends BaseHttp {
  readonly #url: string;
  readonly #access: RestAccess;

  constructor(url: string, access: RestAccess) {
    super();
    this.#url = url;
    this.#access = access;
  }

  async request<T>(params: HttpRequestParams): Promise<HttpResponse<T>> {
    const token = this.#access.getToken();
    const send = () => this.#send(params, token);
    const { response, text } = await askUntilBack(send, isRepeatable(params)).catch((error: unknown) => {
      const isTimeout = error instanceof DOMException && error.name === "TimeoutError";
      throw isTimeout ? new MastoTimeoutError("Request timed out", { cause: error }) : error;
    });
    const isJSON = response.headers.get("Content-Type")?.includes("json") ?? false;
    if (response.ok) {
      // Some servers confirm with a page; but whoever reads wants data.
      if (!isJSON && params.method === "GET") throw new MastoUnexpectedError("The server sent no data");
      const data = isJSON ? readAnswer<T>(text, this.#url) : serializer.deserialize<T>("html", text);
      leaveOutDamaged(data);
      keepAskedID(params.path, data);
      return { headers: response.headers, data };
    }
    if (response.status === 429) noteRateLimit(new URL(this.#url).host, response.headers);
    if (response.status === 401 && token) {
      await this.#access.onRefused?.(token);
      const isLost = this.#access.getToken() !== token;
      if (isLost && params.method === "GET") return this.request(params);
    }
    const isVisitorRefused = !token && params.method === "GET" && VISITOR_REFUSALS.includes(response.status);
    throw createError(response, text, isVisitorRefused ? VisitorRefusedError : MastoHttpError);
  }

  async #send(
    { method, path, search, body, encoding = "json", requestInit }: HttpRequestParams,
    token?: string,
  ): Promise<Answer> {
    const url = new URL(path, this.#url);
    if (search)
      url.search = typeof search === "string" ? search : serializer.serialize("querystring", search);
    const payload =
      body && serializer.serialize(encoding, encoding === "multipart-form" ? leaveOutMissing(body) : body);
    const headers = new Headers(requestInit?.headers);
    if (token) headers.set("Authorization", `Bearer ${token}`);
    if (typeof payload === "string") headers.set("Content-Type", "application/json");
    const timeout = AbortSignal.timeout(encoding === "multipart-form" ? UPLOAD_TIMEOUT_MS : TIMEOUT_MS);
    const signal = requestInit?.signal ? AbortSignal.any([timeout, requestInit.signal]) : timeout;
    const early = token && method === "GET" && !requestInit ? takeEarlyAnswer(url.href, token) : undefined;
    const ask = async (): Promise<Answer> => {
      const response = await fetch(url, { ...requestInit, method, headers, body: payload, signal });
      const longest = RECORD.test(path) ? LONGEST_RECORD : LONGEST_LIST;
      return { response, text: await (token ? response : await limitAnswer(response, longest)).text() };
    };
    const answer = (early && (await early)) ?? (await ask());
    // That nothing has come since a post is an answer, too.
    const isForReading = url.pathname.endsWith("/timelines/home") && !url.searchParams.has("since_id");
    return isForReading ? awaitWhole(answer, ask) : answer;
  }
}

/** An upload that arrives twice harms nobody: the server deletes what belongs to no post. */
const isRepeatable = ({ method, path }: HttpRequestParams) =>
  method === "GET" || (method === "POST" && path.endsWith("/media"));

/** A form can't say "nothing": the kit would write the word "null". */
function leaveOutMissing(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(leaveOutMissing);
  if (!isPlainObject(value)) return value;
  const present = Object.entries(value).filter(([, member]) => member != null);
  return Object.fromEntries(present.map(([name, member]) => [name, leaveOutMissing(member)]));
}

function createError(response: Response, text: string, Kind: typeof MastoHttpError): MastoHttpError {
  type Answer = Pick<MastoHttpErrorProps, "details"> & { error?: string; errorDescription?: string };
  const answer = attempt(() => serializer.deserialize<Answer | null>("json", text));
  const { error, errorDescription: description, details, ...additionalProperties } = answer ?? {};
  const message = error || `HTTP ${response.status}`;
  return new Kind(
    { statusCode: response.status, message, description, details, additionalProperties },
    { cause: response },
  );
}
