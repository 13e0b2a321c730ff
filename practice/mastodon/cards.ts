/*
 * Produces a link's preview card from what the world already holds, without fetching anything. A
 * card on an existing post wins, then a collection at that address, and last a title made from the
 * path.
 */
import { findCollections } from "./entities/collections.ts";
import type { Card } from "./types.ts";
import type { World } from "./world.ts";

const PLAIN: Card = {
  url: "",
  title: "",
  description: "",
  type: "link",
  authorName: "",
  authorUrl: "",
  providerName: "",
  providerUrl: "",
  html: "",
  width: 0,
  height: 0,
  image: null,
  imageDescription: "",
  embedUrl: "",
  publishedAt: null,
  language: "en",
};

/** What a server finds at a link that somebody posts. */
export function findCard(world: World, url: string): Card | null {
  if (!URL.canParse(url)) return null;
  const { host, origin, pathname } = new URL(url);
  const basis = { ...PLAIN, url, providerName: host, providerUrl: origin };
  // This hands out the very object the other post holds, so changing it would change both.
  for (const { card } of world.posts.values()) if (card?.url === url) return card;
  const [collection] = findCollections(world, [url]);
  if (collection) return { ...basis, title: collection.name, description: collection.description };
  // "/a/green-tea.html" becomes "green tea"; a bare "/" leaves nothing, and the host serves as
  // title.
  const name = decodeURIComponent(pathname.split("/").at(-1) ?? "").replace(/\.\w+$|[-_]+/g, " ");
  return { ...basis, title: name.trim() || host, description: `Found at ${host}` };
}
