import type { NostrEvent } from "nostr-tools/core";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import {
  getParentBech32Id,
  getParentTag,
  getRootBech32Id,
  getRootTag,
} from "../../../services/events/references.ts";
import { getTagValues } from "../../../services/events/tags.ts";

/** Where a note stands in its thread. Codes find an event also where no relay of the reader's has it. */
export interface ThreadPlace {
  rootKey?: string | undefined;
  rootCode?: string | undefined;
  parentKey?: string | undefined;
  parentCode?: string | undefined;
  /** What the thread is about when that is nothing of this network. */
  externalRoot?: string | undefined;
}

export function getThreadPlace(event: NostrEvent): ThreadPlace {
  return {
    rootKey: getRootTag(event)?.tag[1],
    rootCode: getRootBech32Id(event),
    parentKey: getParentTag(event)?.tag[1],
    parentCode: getParentBech32Id(event),
    externalRoot:
      event.kind === AdditionalKind.COMMENT ? getTagValues(event, "I")[0] || undefined : undefined,
  };
}

/** One note above another in its thread. */
export interface ChainLink {
  key: string;
  /** By which it is fetched and opened. */
  id: string;
}

/** All notes above one, the root first. `ancestorKeys` are those between root and parent, as far as they are known. */
export function createThreadChain(place: ThreadPlace, ancestorKeys: readonly string[]): ChainLink[] {
  const { rootKey, rootCode, parentKey, parentCode } = place;
  const keys = new Set(ancestorKeys);
  const root = rootKey && rootCode && !keys.has(rootKey) ? [rootKey] : [];
  const parent = parentKey && parentCode ? [parentKey] : [];
  const codes = new Map([
    [rootKey, rootCode],
    [parentKey, parentCode],
  ]);
  return [...new Set([...root, ...keys, ...parent])].map((key) => ({ key, id: codes.get(key) ?? key }));
}

/** Whether nothing stands between the two. */
export const isDirectReplyToRoot = (root?: NostrEvent, parent?: NostrEvent): boolean =>
  root !== undefined && parent !== undefined && getParentTag(parent)?.tag[1] === getEventKey(root);
