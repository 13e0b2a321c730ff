import type { RouteParams } from "../../core/router.ts";
import type { IdentityResolver } from "../../network/atproto.ts";

/** The account that an address names, by its DID or its handle. */
export async function getDidFromParams(
  { handleOrDid = "" }: RouteParams,
  identityResolver: Pick<IdentityResolver, "resolveHandle">,
): Promise<string> {
  if (handleOrDid.startsWith("did:")) return handleOrDid;
  // The servers say themselves what is wrong with a name that nobody has.
  return (await identityResolver.resolveHandle(handleOrDid)) ?? handleOrDid;
}

export async function getPostUriFromParams(
  params: RouteParams,
  identityResolver: Pick<IdentityResolver, "resolveHandle">,
): Promise<string> {
  return `at://${await getDidFromParams(params, identityResolver)}/app.bsky.feed.post/${params.rkey}`;
}
