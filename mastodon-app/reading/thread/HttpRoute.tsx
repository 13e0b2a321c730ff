import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { leaveOutMentions } from "../../core/links/unfurlMastodonLink.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { wait } from "../../core/util/wait.ts";
import { lookUpAccount, readProfileAddress } from "../people/lookUpAccount.ts";
import { statusRoute } from "../post/statusRoute.ts";
import { parsePostURL, postURLToRoute } from "./postAddress.ts";

/** The address as it was pasted: a router merges its slashes and takes its query for the client's own. */
const readAddress = () => window.location.hash.replace(/^#\//, "");

/** A page in a copy of this client */
const CLIENT_ROUTE = /\/#(\/(?=[^/]+\.[^/])[^/]+\/[acst]\/.+)$/;

/** How long the server of a post is asked alone */
const LEAD_MS = 3000;
const TIMEOUT_MS = 20_000;

/** The post as its own server has it */
async function fetchPost(address: string): Promise<string> {
  const { instance, id } = parsePostURL(address);
  if (!instance || !id) throw new Error("No post");
  const post = await clientApi({ instance }).masto.v1.statuses.$select(id).fetch();
  saveStatus(post, instance, { sync: true });
  return `${statusRoute(id, instance)}?view=full`;
}

/** Whatever the user's own server knows of the address */
async function search(address: string): Promise<string> {
  const { masto, instance, authenticated } = clientApi();
  // For visitors no server goes to look elsewhere.
  if (!authenticated) throw new Error("No account");
  const found = await masto.v2.search.list({ q: address, limit: 1, resolve: true });
  const [post] = leaveOutMentions(found.statuses ?? [], address);
  if (post) return `${statusRoute(post.id, instance)}?view=full`;
  const { collections = [] } = found as { collections?: { id: string }[] };
  const [account] = found.accounts ?? [];
  if (account) return `/${instance}/a/${account.id}`;
  if (collections[0]) return `/${instance}/c/${collections[0].id}`;
  throw new Error("No results");
}

/** Somebody's page, as the user's own server has it, else the server that the address names */
async function findPerson(address: string): Promise<string | undefined> {
  const handle = readProfileAddress(address);
  if (!handle) return undefined;
  for (const instance of [clientApi().instance, new URL(address).host]) {
    const account = await lookUpAccount(handle, instance).catch(() => undefined);
    if (account) return `/${instance}/a/${account.id}`;
  }
  return undefined;
}

async function findRoute(address: string): Promise<string | undefined> {
  const [, route] = CLIENT_ROUTE.exec(address) ?? [];
  if (route) return route;
  const fetched = fetchPost(address);
  const early = await Promise.race([fetched, wait(LEAD_MS)]).catch(() => undefined);
  if (early) return early;
  const found = await Promise.any([fetched, search(address)]).catch(() => findPerson(address));
  const direct = postURLToRoute(address);
  return found ?? (direct && `${direct}?view=full`);
}

/** Opens whatever stands at an address of the web that was put behind the client's own. */
export function HttpRoute() {
  useLocation();
  useTitle(null, "*");
  const address = readAddress();
  const [failed, setFailed] = useState<string>();
  const [tries, setTries] = useState(0);
  const hasFailed = failed === address;

  useEffect(() => {
    let isWanted = true;
    void Promise.race([findRoute(address), wait(TIMEOUT_MS)]).then((route) => {
      if (!isWanted) return;
      // Back must not lead to the address again, which would only lead forward.
      if (route) navigate(route, { replace: true });
      else setFailed(address);
    });
    return () => {
      isWanted = false;
    };
  }, [address, tries]);

  function handleRetry() {
    setFailed(undefined);
    setTries(tries + 1);
  }

  const href = safeHref(address);
  return (
    <div class="state deck-container" tabIndex={-1}>
      {!hasFailed && <Loader />}
      <h2>{hasFailed ? t("Unable to resolve URL") : t("Resolving…")}</h2>
      <p>
        {href ? (
          <a class="text-link" href={href} target="_blank" rel="noopener noreferrer">
            {address}
          </a>
        ) : (
          address
        )}
      </p>
      {hasFailed && <TryAgain onRetry={handleRetry} />}
      <hr />
      <Link to="/" class="btn plain">
        {t("Go home")}
      </Link>
    </div>
  );
}
