/*
 * Turns an HTTP call into readable input and gives route handlers the checks, lookups and paging
 * they share. readInput folds the query and then the body into one tree, which Input wraps so that
 * JSON and form values read alike. A handler gets this inside an Ask, returns a plain value or an
 * Answer, and refuses by throwing ApiError. The guards and finders throw instead of returning
 * null, so the code after them can rely on their result. takePage pages by id bounds, takeByOffset
 * by position, and both build the link header from the call's own query.
 */
import { Answer, type Call } from "../../shared/http.ts";
import { compareIds } from "../ids.ts";
import type { Actor, Post } from "../types.ts";
import type { Server, World } from "../world.ts";

/** One request to a server, with who sends it. */
export interface Ask {
  call: Call;
  world: World;
  server: Server;
  /** The address of the signed-in account, null for a visitor. */
  viewer: string | null;
  token: string | null;
  /** What the token allows, such as "read", "write" and "push". */
  scopes: string[];
  params: Record<string, string>;
  /** Query and body together; lists as lists, files as files. */
  input: Input;
}

export type Handler = (ask: Ask) => unknown;
/**
 * Keys are a method, a space and a path, such as "GET /api/v2/filters/:id"; the parts with a colon
 * reach the handler in params.
 */
export type ApiRoutes = Record<string, Handler>;

export class ApiError extends Error {
  readonly status: number;
  readonly description: string | undefined;

  constructor(status: number, message: string, description?: string) {
    super(message);
    this.status = status;
    this.description = description;
  }
}

/**
 * Makes the error but doesn't throw it, so callers write "throw notFound()", which also lets the
 * type checker narrow what follows.
 */
export const notFound = () => new ApiError(404, "Record not found");

export class Input {
  readonly #values: Record<string, unknown>;

  constructor(values: Record<string, unknown>) {
    this.#values = values;
  }
  get(name: string): unknown {
    return this.#values[name];
  }
  /**
   * A null counts as present, so a caller can tell "clear this" from "leave it alone".
   */
  has(name: string): boolean {
    return this.#values[name] !== undefined;
  }
  /**
   * A JSON 5 and a form "5" both give "5"; null, booleans, lists and objects count as missing.
   */
  text(name: string): string | undefined {
    const value = this.#values[name];
    return typeof value === "string" ? value : typeof value === "number" ? String(value) : undefined;
  }
  number(name: string): number | undefined {
    // A missing value goes through NaN to undefined, but an empty string gives 0, since Number("")
    // is 0.
    const value = Number(this.text(name) ?? Number.NaN);
    return Number.isFinite(value) ? value : undefined;
  }
  flag(name: string): boolean | undefined {
    const value = this.#values[name];
    if (typeof value === "boolean") return value;
    // Missing, null and empty stay undefined so that the caller's default holds. Of the rest,
    // "false", "0", "off" and "no" are false, and other text, such as "1" or "on", is true.
    return value === undefined || value === null || value === ""
      ? undefined
      : !/^(false|0|off|no)$/.test(String(value));
  }
  list(name: string): string[] {
    const value = this.#values[name];
    if (Array.isArray(value)) return value.map(String);
    // Form keys like "ids[0]" and "ids[1]" arrive as an object with numbered keys, because put
    // never makes a list from numbers.
    if (typeof value === "object" && value !== null) return Object.values(value).map(String);
    return typeof value === "string" ? [value] : [];
  }
  record(name: string): Record<string, unknown> | undefined {
    const value = this.#values[name];
    // The copy is shallow: changing its own keys leaves the input alone, but nested objects are
    // still shared.
    return typeof value === "object" && value !== null ? { ...value } : undefined;
  }
  records(name: string): Record<string, unknown>[] {
    const value = this.#values[name];
    const list = Array.isArray(value)
      ? value
      : typeof value === "object" && value !== null
        ? Object.values(value)
        : [];
    return list.filter((item): item is Record<string, unknown> => typeof item === "object" && item !== null);
  }
  file(name: string): File | undefined {
    const value = this.#values[name];
    return value instanceof File ? value : undefined;
  }
  all(): Record<string, unknown> {
    return this.#values;
  }
}

type Tree = { [key: string]: unknown };

/** Puts "poll[options][]" and "fields_attributes[0][name]" where JSON would have them. */
function put(tree: Tree, key: string, value: unknown): void {
  // "poll[options][]" becomes "poll", "options", "" and "fields_attributes[0][name]" becomes
  // "fields_attributes", "0", "name". The filter drops just the empty piece behind the last
  // bracket; an empty part that remains means "append to a list".
  const [head = "", ...rest] = key
    .split(/\[|\]\[?/)
    .filter((part, index, all) => part !== "" || index < all.length - 1);
  const path = [head, ...rest];
  let place: Tree = tree;
  path.forEach((part, index) => {
    const isLast = index === path.length - 1;
    const next = path[index + 1];
    // The step before has looked ahead and already appended the value, so the empty part itself
    // has nothing to do.
    if (part === "") return;
    if (next === "") {
      const list = Array.isArray(place[part]) ? place[part] : [];
      list.push(value);
      place[part] = list;
    } else if (isLast) {
      // A repeated plain key keeps its last value, which is how a form field wins over a query
      // parameter of the same name.
      place[part] = value;
    } else {
      const inner = place[part];
      const branch: Tree = typeof inner === "object" && inner !== null ? (inner as Tree) : {};
      place[part] = branch;
      place = branch;
    }
  });
}

export async function readInput(call: Call): Promise<Input> {
  const tree: Tree = {};
  for (const [key, value] of call.query) put(tree, key, value);
  // Bodies of GET and HEAD are never read; their input is the query alone.
  if (call.method === "GET" || call.method === "HEAD") return new Input(tree);
  const bytes = await call.readBytes();
  const type = String(call.headers["content-type"] ?? "");
  // Has to come before parsing, as JSON.parse fails on empty text and a bare POST would end in a
  // 400.
  if (bytes.length === 0) return new Input(tree);
  if (type.includes("json")) {
    try {
      // The merge is shallow: a key in the body replaces the query's whole value. JSON keys don't
      // go through put, so brackets in them stay as they are.
      return new Input({ ...tree, ...JSON.parse(bytes.toString("utf8")) });
    } catch {
      throw new ApiError(400, "Error occurred while parsing request parameters");
    }
  }
  // Response lends its form parser, which picks URL-encoded or multipart by the content type and
  // rejects other types; that becomes a 400.
  const body = new Response(new Uint8Array(bytes), { headers: { "content-type": type } });
  const form = await body.formData().catch(() => {
    throw new ApiError(400, "Error occurred while parsing request parameters");
  });
  for (const [key, value] of form) put(tree, key, value);
  return new Input(tree);
}

export function requireViewer({ viewer, world }: Ask): Actor {
  if (!viewer) throw new ApiError(401, "The access token is invalid");
  return world.getActor(viewer);
}

export function requireScope({ scopes }: Ask, scope: string): void {
  if (!scopes.includes(scope)) throw new ApiError(403, "This action is outside the authorized scopes");
}

export function findActor({ server, world }: Ask, id: string | undefined): Actor {
  const uri = id ? server.getActorUri(id) : undefined;
  const actor = uri ? world.actors.get(uri) : undefined;
  if (!actor) throw notFound();
  return actor;
}

export function findPost(ask: Ask, id: string | undefined): Post {
  const uri = id ? ask.server.getPostUri(id) : undefined;
  const post = uri ? ask.world.posts.get(uri) : undefined;
  // A post hidden from the viewer gives the same 404 as one that doesn't exist.
  if (!post || !ask.world.canSee(ask.viewer, post)) throw notFound();
  return post;
}

export interface PageOptions<Item> {
  getId: (item: Item) => string;
  limit?: number;
  longest?: number;
  /** Ids that don't grow with time can't be compared; the place in the list counts then. */
  byPlace?: boolean;
  /** What becomes of the items between the bounds before they are counted. */
  choose?: (items: Item[]) => Item[];
}

/** One page of a list that runs from the newest to the oldest, and the header with the addresses of its neighbours. */
export function takePage<Item>(
  { call, input, server }: Ask,
  items: Item[],
  { getId, limit = 20, longest = 40, byPlace = false, choose = (all) => all }: PageOptions<Item>,
): { page: Item[]; headers: Record<string, string> } {
  // With the defaults, no limit gives 20, 100 is cut to 40, and 0 is raised to 1.
  const count = Math.max(1, Math.min(input.number("limit") ?? limit, longest));
  // Of three items the newest gets 3 and the oldest 1, so a higher number is newer, as with ids. A
  // bound that isn't in the map yields NaN, every comparison with it is false, and it excludes
  // nothing.
  const places = byPlace ? new Map(items.map((item, index) => [getId(item), items.length - index])) : null;
  /** How much newer one id is than another; nothing is older or newer than an id that a list doesn't know. */
  const compare = (id: string, other: string) =>
    places ? (places.get(id) ?? 0) - (places.get(other) ?? Number.NaN) : compareIds(id, other);
  const [max, since, min] = ["max_id", "since_id", "min_id"].map((name) => input.text(name) || undefined);
  // Bounds are exclusive: of ids 9, 8, 7, 6, a max_id of 8 leaves 7 and 6. choose runs before the
  // cut to count, so what it drops doesn't shorten a page needlessly.
  const fitting = choose(
    items.filter((item) => {
      const id = getId(item);
      return (
        !(max && compare(id, max) >= 0) &&
        !(since && compare(id, since) <= 0) &&
        !(min && compare(id, min) <= 0)
      );
    }),
  );
  // min_id wants the items right above the bound, since_id the newest ones. With 9, 8, 7, 6
  // fitting and a count of 2, min_id gives 7, 6 and since_id gives 9, 8.
  const page = min ? fitting.slice(-count) : fitting.slice(0, count);
  const [first, last] = [page[0], page.at(-1)];
  if (first === undefined || last === undefined) return { page, headers: {} };
  const link = (name: string, id: string, relation: string) => {
    const query = new URLSearchParams(call.query);
    // Old bounds must go, or they would narrow the neighbouring page too; other parameters, such
    // as limit, are kept.
    for (const key of ["max_id", "since_id", "min_id"]) query.delete(key);
    query.set(name, id);
    return `<${server.origin}${encodeURI(call.path)}?${query}>; rel="${relation}"`;
  };
  const links = [link("min_id", getId(first), "prev")];
  // Servers name a next page whenever this one is full; it can turn out to be empty.
  if (page.length === count) links.unshift(link("max_id", getId(last), "next"));
  return { page, headers: { link: links.join(", ") } };
}

/** A page as the body of an answer. */
export function answerPage<Item>(
  ask: Ask,
  items: Item[],
  { show, ...options }: PageOptions<Item> & { show: (item: Item) => unknown },
): Answer {
  const { page, headers } = takePage(ask, items, options);
  return new Answer(200, page.map(show), headers);
}

/** A page of a list without ids that grow: "offset" counts from its start. */
export function takeByOffset<Item>(
  { call, input, server }: Ask,
  items: Item[],
  usual = 20,
  longest = 40,
): { page: Item[]; headers: Record<string, string> } {
  const limit = Math.max(1, Math.min(input.number("limit") ?? usual, longest));
  const offset = Math.max(0, input.number("offset") ?? 0);
  const page = items.slice(offset, offset + limit);
  const link = (start: number, relation: string) => {
    const query = new URLSearchParams(call.query);
    query.set("offset", String(start));
    return `<${server.origin}${encodeURI(call.path)}?${query}>; rel="${relation}"`;
  };
  // A full page at offset 10 with limit 20 links to 30 as next and to 0 as prev, since the start
  // can't fall below zero.
  const links = [
    ...(page.length === limit ? [link(offset + limit, "next")] : []),
    ...(offset > 0 ? [link(Math.max(0, offset - limit), "prev")] : []),
  ];
  return { page, headers: links.length > 0 ? { link: links.join(", ") } : {} };
}
