import { unique } from "../../core/utils.ts";
import type { InstalledPlugin } from "../../core/wire.ts";
import { isRecord } from "../readers.ts";
import { isFetchableScheme, matchesPattern } from "./fetchPatterns.ts";

/** What plugins may do on the user's account. */
export const ACTION_SCOPES = ["mute", "block", "feedFeedback", "privateData"] as const;
export type ActionScope = (typeof ACTION_SCOPES)[number];

const isActionScope = (name: string): name is ActionScope =>
  (ACTION_SCOPES as readonly string[]).includes(name);

/** A grant as it is stored; a member is there only when something is granted. */
export type StoredPermissions = NonNullable<InstalledPlugin["permissions"]>;

interface Grant {
  fetch?: readonly string[];
  userFetch?: boolean;
  actions?: readonly ActionScope[];
}

/** A list, or one text that stands for a list. */
function readList(value: unknown): string[] {
  const items: unknown[] = Array.isArray(value) ? value : value ? [value] : [];
  return unique(items.filter((item) => typeof item === "string"));
}

/** What a plugin may reach and do. It never changes: a wider grant is another one. */
export class Permissions {
  /** Patterns of the addresses that may be requested. */
  readonly fetch?: readonly string[];
  /** The plugin may ask the user for more addresses. */
  readonly userFetch?: boolean;
  readonly actions?: readonly ActionScope[];

  constructor({ fetch = [], userFetch = false, actions = [] }: Grant = {}) {
    if (fetch.length > 0) this.fetch = Object.freeze([...fetch]);
    if (userFetch) this.userFetch = true;
    if (actions.length > 0) this.actions = Object.freeze([...actions]);
    Object.freeze(this);
  }

  /** Reads a grant as plugins declare it and as it is stored. What makes no sense grants nothing. */
  static parse(declared: unknown): Permissions {
    if (!isRecord(declared)) return new Permissions();
    return new Permissions({
      fetch: readList(declared.fetch),
      userFetch: declared.userFetch === true,
      actions: readList(declared.actions).filter(isActionScope),
    });
  }

  static fromManifest(manifest: { permissions?: unknown } | null | undefined): Permissions {
    return Permissions.parse(manifest?.permissions);
  }

  /** The pattern for everything on the address's host; null for an address that can't be granted. */
  static normalizeFetchOrigin(address: unknown): string | null {
    if (typeof address !== "string" || !URL.canParse(address)) return null;
    const url = new URL(address);
    if (url.username || url.password || !url.hostname || url.hostname.includes("*")) return null;
    return isFetchableScheme(url) ? `${url.protocol}//${url.host.toLowerCase()}/*` : null;
  }

  /** The same for a stored list, which anybody may have written. */
  static normalizeFetchOrigins(addresses: unknown): string[] {
    if (!Array.isArray(addresses)) return [];
    return unique(addresses.map(Permissions.normalizeFetchOrigin).filter((origin) => origin !== null));
  }

  toJSON(): StoredPermissions {
    return {
      ...(this.fetch ? { fetch: [...this.fetch] } : {}),
      ...(this.userFetch ? { userFetch: true } : {}),
      ...(this.actions ? { actions: [...this.actions] } : {}),
    };
  }

  isEmpty(): boolean {
    return Object.keys(this.toJSON()).length === 0;
  }

  allowsAction(scope: ActionScope): boolean {
    if (!isActionScope(scope)) throw new Error(`unknown action scope "${scope}"`);
    return this.actions?.includes(scope) ?? false;
  }

  allowsUserFetch(): boolean {
    return this.userFetch === true;
  }

  hasFetchPattern(pattern: string): boolean {
    return this.fetch?.includes(pattern) ?? false;
  }

  allowsFetch(address: string): boolean {
    if (!URL.canParse(address)) return false;
    const url = new URL(address);
    return isFetchableScheme(url) && (this.fetch ?? []).some((pattern) => matchesPattern(url, pattern));
  }

  withFetchOrigins(patterns: readonly string[]): Permissions {
    if (patterns.length === 0) return this;
    const { fetch = [], userFetch = false, actions = [] } = this;
    return new Permissions({ fetch: [...fetch, ...patterns], userFetch, actions });
  }

  /** What `next` grants in addition; null when there is nothing. */
  diff(next: Permissions): StoredPermissions | null {
    const fetch = (next.fetch ?? []).filter((pattern) => !this.hasFetchPattern(pattern));
    const actions = (next.actions ?? []).filter((scope) => !this.allowsAction(scope));
    const added = new Permissions({
      fetch,
      userFetch: next.allowsUserFetch() && !this.allowsUserFetch(),
      actions,
    });
    return added.isEmpty() ? null : added.toJSON();
  }
}
