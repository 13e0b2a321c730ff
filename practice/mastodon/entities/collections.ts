/*
 * Keeps the collections of each world and renders them for clients. They live beside the world in
 * a weak map, not in it, and all reading and adding goes through one list per world. A collection
 * has no stored address: its address is computed from its owner's home server, and lookups by link
 * compare against that.
 */
import type { Server, World } from "../world.ts";
import { toDate } from "./account.ts";

export interface Collection {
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
  /**
   * `actor` is an actor's address, as `owner` is; rendering turns both into the viewing server's
   * account ids.
   */
  items: { id: string; actor: string; state: "pending" | "accepted"; createdAtMs: number }[];
}

/**
 * Weak keys let a discarded world take its collections with it.
 */
const collectionsOf = new WeakMap<World, Collection[]>();

export function getCollections(world: World): Collection[] {
  // A new array is registered before it is returned, so a later push into it is kept. Callers get
  // the live list, not a copy.
  const collections = collectionsOf.get(world) ?? [];
  collectionsOf.set(world, collections);
  return collections;
}

/**
 * Members start as accepted, with no pending step, and a name given twice makes two items.
 */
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

const getUrl = (world: World, { owner, id }: Collection) =>
  `${world.getServer(world.getActor(owner).home).origin}/collections/${id}`;

/** The collections that lie at some addresses. */
export const findCollections = (world: World, addresses: readonly string[]): Collection[] =>
  getCollections(world).filter((each) => addresses.includes(getUrl(world, each)));

/** Where somebody looks at the collection. */
interface Place {
  world: World;
  server: Server;
}

/**
 * `url` is the same whichever server shows the collection, while account ids and the tag link
 * follow the viewing server. item_count includes pending items.
 */
export function showCollection({ world, server }: Place, collection: Collection) {
  const owner = world.getActor(collection.owner);
  const url = getUrl(world, collection);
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
export const showItem = ({ world, server }: Place, item: Collection["items"][number]) => ({
  id: item.id,
  account_id: server.learnActor(world.getActor(item.actor)),
  state: item.state,
  created_at: toDate(item.createdAtMs),
});
