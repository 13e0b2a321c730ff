import { buildServerTag } from "../../../services/events/tagBuilders.ts";
import { normalizeHttpUrl } from "../../../services/util/url.ts";

/** A change to the newest list of media servers, or nothing when it is as wanted. */
export type ServerListStep = (tags: string[][]) => string[][] | undefined;

/** Lists may name a server in several forms, and several times. */
const isServer = (url: string) => {
  const wanted = normalizeHttpUrl(url);
  return ([name, value]: string[]) => name === "server" && !!value && normalizeHttpUrl(value) === wanted;
};

export const addServer =
  (url: string): ServerListStep =>
  (tags) =>
    tags.some(isServer(url)) ? undefined : [...tags, buildServerTag(url)];

export const removeServer =
  (url: string): ServerListStep =>
  (tags) => {
    const isRemoved = isServer(url);
    return tags.some(isRemoved) ? tags.filter((tag) => !isRemoved(tag)) : undefined;
  };

/** The first server is the one that files are uploaded to. */
export const moveServerToTop =
  (url: string): ServerListStep =>
  (tags) => {
    const isMoved = isServer(url);
    const moved = tags.find(isMoved);
    return moved && [moved, ...tags.filter((tag) => !isMoved(tag))];
  };
