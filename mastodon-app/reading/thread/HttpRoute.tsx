import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { statusRoute } from "../post/statusRoute.ts";
import { parsePostURL, postURLToRoute } from "./postAddress.ts";

/** The address as it was pasted: a router merges its slashes and takes its query for the client's own. */
const readAddress = () => window.location.hash.replace(/^#\//, "");

async function findRoute(address: string): Promise<string | undefined> {
  const { instance: server, id } = parsePostURL(address);
  const direct = postURLToRoute(address);
  if (server && id) {
    try {
      saveStatus(await clientApi({ instance: server }).masto.v1.statuses.$select(id).fetch(), server, {
        sync: true,
      });
      return `${direct}?view=full`;
    } catch {
      // The user's own server may know it.
    }
  }
  const { masto, instance } = clientApi();
  const found = await masto.v2.search
    .list({ q: address, limit: 1, resolve: true })
    .then(undefined, () => undefined);
  const [post] = found?.statuses ?? [];
  const [account] = found?.accounts ?? [];
  if (post) return `${statusRoute(post.id, instance)}?view=full`;
  if (account) return `/${instance}/a/${account.id}`;
  const { collections = [] } = (found ?? {}) as { collections?: { id: string }[] };
  if (collections[0]) return `/${instance}/c/${collections[0].id}`;
  return direct && `${direct}?view=full`;
}

/** Opens whatever stands at an address of the web that was put behind the client's own. */
export function HttpRoute() {
  useLocation();
  useTitle(null, "*");
  const address = readAddress();
  const [failed, setFailed] = useState<string>();
  const hasFailed = failed === address;

  useEffect(() => {
    let isWanted = true;
    void findRoute(address).then((route) => {
      if (!isWanted) return;
      // Back must not lead to the address again, which would only lead forward.
      if (route) navigate(route, { replace: true });
      else setFailed(address);
    });
    return () => {
      isWanted = false;
    };
  }, [address]);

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
      <hr />
      <Link to="/" class="btn plain">
        {t("Go home")}
      </Link>
    </div>
  );
}
