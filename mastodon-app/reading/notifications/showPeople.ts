import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { Paginator } from "../../core/api/paginator.ts";
import { t } from "../../core/i18n/t.ts";
import { type States, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import type { DisplayGroup, TypedAccount } from "./groupNotifications.ts";
import type { NotificationFacts } from "./notificationFacts.ts";

type AccountListRequest = Exclude<States["showGenericAccounts"], false>;

/** What the accounts of a group of the server have done, by its key */
function readAction(key: string): string[] {
  const action = ["favourite", "reblog"].find((type) => key.startsWith(type));
  return action ? [action] : [];
}

/** The kit's types know a single page. */
type PeopleMethod = { $raw(params: object): Promise<{ headers: Headers; data: mastodon.v1.Account[] }> };

interface PeopleGroup {
  types: readonly string[];
  pages: Paginator<mastodon.v1.Account[], object>;
  /** A page that waits because that of another group has failed */
  arrived?: readonly mastodon.v1.Account[];
}

/** The accounts of several groups side by side, a page of each at a time. */
export function createPeoplePager(keys: readonly string[]): NonNullable<AccountListRequest["fetchAccounts"]> {
  const { notifications } = clientApi().masto.v2;
  const open = () =>
    keys.map((key): PeopleGroup => {
      const { fetch } = notifications.$select(key).accounts;
      const list = (params: object) => (fetch as unknown as PeopleMethod).$raw(params);
      return { types: readAction(key), pages: new Paginator(list, {}) };
    });
  let groups = open();

  return async (isFirst) => {
    if (isFirst) groups = open();
    await Promise.all(
      groups.map(async (group) => {
        if (group.pages.hasMore) group.arrived ??= (await group.pages.next()).value;
      }),
    );
    const people = new Map<string, TypedAccount>();
    for (const group of groups) {
      for (const account of group.arrived ?? []) {
        const before = people.get(account.id)?._types ?? [];
        people.set(account.id, { ...account, _types: [...before, ...group.types] });
      }
      group.arrived = undefined;
    }
    return { value: [...people.values()], done: !groups.some(({ pages }) => pages.hasMore) };
  };
}

function getHeading(type: string): string {
  if (type === "favourite+reblog") return t("Boosted/Liked by…");
  if (type === "favourite") return t("Liked by…");
  if (type === "reblog") return t("Boosted by…");
  return type === "follow" ? t("Followed by…") : t("Accounts");
}

/** Opens the list of all who are counted in a line. */
export function showPeople(group: DisplayGroup, facts: NotificationFacts, instance: string): void {
  const { type, people, post, isRemote } = facts;
  const keys = group._groupKeys ?? [];
  states.showGenericAccounts = {
    heading: getHeading(type),
    accounts: people as mastodon.v1.Account[],
    fetchAccounts: isRemote && keys.length > 0 ? createPeoplePager(keys) : undefined,
    showReactions: type === "favourite+reblog",
    excludeRelationshipAttrs: type === "follow" ? ["followedBy"] : [],
    postID: statusKey(post?.id, instance),
    instance,
  };
}
