import { Answer } from "../../shared/http.ts";
import { showAccount, toDate } from "../entities/account.ts";
import type { World } from "../world.ts";
import {
  ApiError,
  type ApiRoutes,
  type Ask,
  findActor,
  notFound,
  requireViewer,
  takeByOffset,
} from "./ask.ts";

interface Collection {
  id: string;
  owner: string;
  name: string;
  description: string;
  language: string | null;
  isSensitive: boolean;
  isDiscoverable: boolean;
  tag: string | null;
  createdAtMs: number;
  updatedAtMs: number;
  items: { id: string; actor: string; state: "pending" | "accepted"; createdAtMs: number }[];
}

const collectionsOf = new WeakMap<World, Collection[]>();

export function getCollections(world: World): Collection[] {
  const collections = collectionsOf.get(world) ?? [];
  collectionsOf.set(world, collections);
  return collections;
}

export function createCollection(
  world: World,
  owner: string,
  name: string,
  members: string[] = [],
): Collection {
  const nowMs = Date.now();
  const collection: Collection = {
    id: world.createId(),
    owner,
    name,
    description: "",
    language: "en",
    isSensitive: false,
    isDiscoverable: true,
    tag: null,
    createdAtMs: nowMs,
    updatedAtMs: nowMs,
    items: members.map((actor) => ({ id: world.createId(), actor, state: "accepted", createdAtMs: nowMs })),
  };
  getCollections(world).push(collection);
  return collection;
}

export function showCollection({ world, server }: Ask, collection: Collection) {
  const owner = world.getActor(collection.owner);
  const url = `${world.getServer(owner.home).origin}/collections/${collection.id}`;
  return {
    id: collection.id,
    account_id: server.learnActor(owner),
    uri: url,
    url,
    name: collection.name,
    description: collection.description,
    language: collection.language,
    local: owner.home === server.kind.name,
    sensitive: collection.isSensitive,
    discoverable: collection.isDiscoverable,
    tag: collection.tag ? { name: collection.tag, url: `${server.origin}/tags/${collection.tag}` } : null,
    created_at: toDate(collection.createdAtMs),
    updated_at: toDate(collection.updatedAtMs),
    item_count: collection.items.length,
    items: collection.items.map((item) => showItem({ world, server }, item)),
  };
}
const showItem = ({ world, server }: Pick<Ask, "world" | "server">, item: Collection["items"][number]) => ({
  id: item.id,
  account_id: server.learnActor(world.getActor(item.actor)),
  state: item.state,
  created_at: toDate(item.createdAtMs),
});

function find(ask: Ask, isOwn = false): Collection {
  const found = getCollections(ask.world).find(({ id }) => id === ask.params.id);
  if (!found || (isOwn && found.owner !== requireViewer(ask).uri)) throw notFound();
  return found;
}

function write({ input }: Ask, collection: Collection): void {
  const name = input.text("name")?.trim();
  if (name === "") throw new ApiError(422, "Validation failed: Name can't be blank");
  collection.name = name ?? collection.name;
  collection.description = input.text("description") ?? collection.description;
  collection.language = input.text("language") ?? collection.language;
  collection.isSensitive = input.flag("sensitive") ?? collection.isSensitive;
  collection.isDiscoverable = input.flag("discoverable") ?? collection.isDiscoverable;
  collection.updatedAtMs = Date.now();
}

const listBy = (isFitting: (collection: Collection, uri: string) => boolean) => (ask: Ask) => {
  const { uri } = findActor(ask, ask.params.id);
  const fitting = getCollections(ask.world)
    .filter((each) => isFitting(each, uri))
    .reverse();
  const { page, headers } = takeByOffset(ask, fitting, 40, 80);
  return new Answer(200, { collections: page.map((each) => showCollection(ask, each)) }, headers);
};

export const collectionRoutes: ApiRoutes = {
  "GET /api/v1/accounts/:id/collections": listBy(({ owner }, uri) => owner === uri),
  "GET /api/v1/accounts/:id/in_collections": listBy(({ items }, uri) =>
    items.some(({ actor }) => actor === uri),
  ),
  "GET /api/v1/collections/:id": (ask) => {
    const collection = find(ask);
    const people = [collection.owner, ...collection.items.map(({ actor }) => actor)];
    return {
      collection: showCollection(ask, collection),
      accounts: people.map((uri) => showAccount(ask.world, ask.server, ask.world.getActor(uri))),
    };
  },
  "POST /api/v1/collections": (ask) => {
    const collection = createCollection(ask.world, requireViewer(ask).uri, ask.input.text("name") ?? "");
    write(ask, collection);
    return { collection: showCollection(ask, collection) };
  },
  "PUT /api/v1/collections/:id": (ask) => {
    const collection = find(ask, true);
    write(ask, collection);
    return { collection: showCollection(ask, collection) };
  },
  "PATCH /api/v1/collections/:id": (ask) => {
    const collection = find(ask, true);
    write(ask, collection);
    return { collection: showCollection(ask, collection) };
  },
  "DELETE /api/v1/collections/:id": (ask) => {
    const all = getCollections(ask.world);
    all.splice(all.indexOf(find(ask, true)), 1);
    return {};
  },
  "POST /api/v1/collections/:id/items": (ask) => {
    const collection = find(ask, true);
    const actor = findActor(ask, ask.input.text("account_id"));
    if (collection.items.some((item) => item.actor === actor.uri)) {
      throw new ApiError(422, "Validation failed: Account has already been taken");
    }
    const state: "pending" | "accepted" = actor.home === ask.server.kind.name ? "accepted" : "pending";
    const item = { id: ask.world.createId(), actor: actor.uri, state, createdAtMs: Date.now() };
    collection.items.push(item);
    return { collection_item: showItem(ask, item) };
  },
  "DELETE /api/v1/collections/:id/items/:item": (ask) => {
    const collection = find(ask, true);
    collection.items = collection.items.filter(({ id }) => id !== ask.params.item);
    return {};
  },
  "POST /api/v1/collections/:id/items/:item/revoke": (ask) => {
    const viewer = requireViewer(ask).uri;
    const collection = find(ask);
    collection.items = collection.items.filter(({ id, actor }) => id !== ask.params.item || actor !== viewer);
    return {};
  },
};
