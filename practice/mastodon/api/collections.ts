/*
 * Answers requests about collections of accounts: listing, reading, creating, changing and
 * deleting them, and adding or removing their items. Most routes first fetch the collection with
 * find, then change that object in place, so there is no separate saving step. write applies the
 * submitted fields for creation and for both kinds of update. The two listings under an account
 * differ just in the test they hand to listBy.
 */
import { Answer } from "../../shared/http.ts";
import { showAccount } from "../entities/account.ts";
import {
  type Collection,
  createCollection,
  getCollections,
  showCollection,
  showItem,
} from "../entities/collections.ts";
import {
  ApiError,
  type ApiRoutes,
  type Ask,
  findActor,
  notFound,
  requireViewer,
  takeByOffset,
} from "./ask.ts";

/** How many people a collection has room for */
const MOST_ITEMS = 25;

/**
 * With isOwn, somebody else's collection gives the same 404 as a missing one. The viewer is asked
 * for just in that case, so visitors can read a collection without signing in.
 */
function find(ask: Ask, isOwn = false): Collection {
  const found = getCollections(ask.world).find(({ id }) => id === ask.params.id);
  if (!found || (isOwn && found.owner !== requireViewer(ask).uri)) throw notFound();
  return found;
}

function write({ input }: Ask, collection: Collection): void {
  // A name of spaces is trimmed to "" and refused before any field changes; a missing name keeps
  // the present one.
  const name = input.text("name")?.trim();
  if (name === "") throw new ApiError(422, "Validation failed: Name can't be blank");
  collection.name = name ?? collection.name;
  collection.description = input.text("description") ?? collection.description;
  // An explicit null clears the language, while a missing one keeps it. text() can't tell these
  // apart, hence the look at the raw value first.
  collection.language =
    input.get("language") === null ? null : (input.text("language") ?? collection.language);
  collection.isSensitive = input.flag("sensitive") ?? collection.isSensitive;
  collection.isDiscoverable = input.flag("discoverable") ?? collection.isDiscoverable;
  collection.updatedAtMs = Date.now();
}

const listBy = (isFitting: (collection: Collection, uri: string) => boolean) => (ask: Ask) => {
  const { uri } = findActor(ask, ask.params.id);
  // filter makes a new array, so reversing it puts the latest additions first without disturbing
  // the stored order.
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
    // find throws before splice runs, so a refused request removes nothing. The index is right
    // because both look in the same world's collections.
    all.splice(all.indexOf(find(ask, true)), 1);
    return {};
  },
  "POST /api/v1/collections/:id/items": (ask) => {
    const collection = find(ask, true);
    const actor = findActor(ask, ask.input.text("account_id"));
    // Checked before the room, so adding a member again to a full collection is reported as a
    // duplicate.
    if (collection.items.some((item) => item.actor === actor.uri)) {
      throw new ApiError(422, "Validation failed: Account has already been taken");
    }
    // With 24 items one more fits; with 25 the request is refused.
    if (collection.items.length >= MOST_ITEMS) {
      throw new ApiError(
        422,
        `Validation failed: Collection items are too many, no more than ${MOST_ITEMS} are allowed`,
      );
    }
    // Accounts at home on this server are accepted at once, those from elsewhere start as pending.
    const state: "pending" | "accepted" = actor.home === ask.server.kind.name ? "accepted" : "pending";
    const item = { id: ask.world.createId(), actor: actor.uri, state, createdAtMs: Date.now() };
    collection.items.push(item);
    return { collection_item: showItem(ask, item) };
  },
  "DELETE /api/v1/collections/:id/items/:item": (ask) => {
    const collection = find(ask, true);
    // An unknown item id leaves the list as it was and still gets the empty answer.
    collection.items = collection.items.filter(({ id }) => id !== ask.params.item);
    return {};
  },
  "POST /api/v1/collections/:id/items/:item/revoke": (ask) => {
    const viewer = requireViewer(ask).uri;
    const collection = find(ask);
    // An item goes only if its id matches and it stands for the viewer. So members can take
    // themselves out of a collection they don't own, but can't remove others.
    collection.items = collection.items.filter(({ id, actor }) => id !== ask.params.item || actor !== viewer);
    return {};
  },
};
