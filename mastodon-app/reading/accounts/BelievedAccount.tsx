import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { t } from "../../core/i18n/t.ts";
import { Navigate } from "../../core/kit/links/Navigate.tsx";
import { useLocation } from "../../core/kit/links/router.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { type Loaded, useLoaded } from "../lists/useLoaded.ts";
import { AccountInfo } from "../people/AccountInfo.tsx";
import { PlainPage } from "../places/PlainPage.tsx";
import { findSource, isHearsay, isTrusted } from "./accountSource.ts";
import { useAccount } from "./useAccount.ts";

interface BelievedAccountProps {
  id: string;
  instance: string;
  /** The page's heading until the account is known */
  title: string;
  /** What follows the account in the page's address */
  path?: string;
  /** The page */
  children: ComponentChildren;
}

/** Lets a page tell of an account what its server says, unless that is a stranger's and the account another one's. */
export const BelievedAccount = (props: BelievedAccountProps) =>
  isTrusted(props.instance) ? props.children : <StrangersAccount {...props} />;

function StrangersAccount(props: BelievedAccountProps) {
  const { id, instance, children } = props;
  const { value: account, ...loading } = useAccount(id, instance);
  if (!account) return <Waiting {...props} {...loading} />;
  if (!isHearsay(account, instance)) return children;
  return <Hearsay key={`${account.acct} ${account.url}`} {...props} account={account} />;
}

/** Leads to where the account can be read of. */
function Hearsay({ account, ...props }: BelievedAccountProps & { account: mastodon.v1.Account }) {
  const { instance, path = "", children } = props;
  const { pathname, search } = useLocation();
  const { value: source, ...loading } = useLoaded(() => findSource(account, instance), undefined);
  if (source?.instance === instance) return children;
  // A post may have been opened over the page meanwhile.
  const isShown = window.location.hash.includes(pathname.slice(1));
  if (!source || !isShown) return <Waiting {...props} {...loading} />;
  return <Navigate to={`/${source.instance}/a/${source.account.id}${path}${search}`} />;
}

type WaitingProps = Omit<BelievedAccountProps, "children"> & Omit<Loaded<unknown>, "value">;

function Waiting({ id, instance, title, path = "", state, error, reload }: WaitingProps) {
  useTitle(title, `/:instance?/a/:id${path}`);
  return (
    <PlainPage id="account-page" title={title}>
      {state === "error" ? (
        <FailedLoad text={t("Unable to load account.")} error={error} onRetry={reload} />
      ) : (
        <AccountInfo standalone account={id} instance={instance} />
      )}
    </PlainPage>
  );
}
