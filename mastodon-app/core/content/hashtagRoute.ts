/** The client's page of a hashtag, on one server or the user's own. Signs that mean something in a route are encoded. */
export function hashtagRoute(tag: string, instance?: string): string {
  const path = tag.replace(/[%/?#]/g, encodeURIComponent);
  return instance ? `/${instance}/t/${path}` : `/t/${path}`;
}
