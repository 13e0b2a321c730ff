import type { ComponentChildren } from "preact";
import { settings } from "../../settings.ts";
import { RichText } from "../i18n/RichText.tsx";
import { msg, t } from "../i18n/t.ts";
import { states } from "../state/states.ts";
import { getDomain } from "../util/domain.ts";
import { opensElsewhere } from "../util/opensElsewhere.ts";
import { serverURL } from "../util/serverURL.ts";

/** A page of whoever runs the client, beside the client. Nothing while its address is not set. */
export function SiteLink({ to, children }: { to?: string; children?: ComponentChildren }) {
  if (!to) return null;
  return (
    <a class="text-link" href={to} target="_blank" rel="noopener">
      {children}
    </a>
  );
}

/** The name of a service, which leads to its page where that is set. */
export const ServiceName = ({ to, children }: { to?: string; children?: ComponentChildren }) =>
  to ? <SiteLink to={to}>{children}</SiteLink> : <b>{children}</b>;

/** Leads to an account that is named as "name@server"; a plain press opens its sheet in the client. */
export function AccountLink({ account, children }: { account: string; children?: ComponentChildren }) {
  const [name, server = ""] = account.split("@");

  function handleClick(event: MouseEvent) {
    if (opensElsewhere(event)) return;
    event.preventDefault();
    states.showAccount = account;
  }

  return (
    <a
      class="text-link"
      href={`${serverURL(server)}/@${name}`}
      target="_blank"
      rel="noopener"
      onClick={handleClick}
    >
      {children}
    </a>
  );
}

const WITH_POLICY = msg("<0>Built</0> by <1>{0}</1>. <2>Privacy Policy</2>", "BskFI2");

/** Who made the client, and what becomes of the visitor's data; as much of it as is set. */
export function CreditLine() {
  const {
    MIRELO_SOURCE_URL: source,
    MIRELO_AUTHOR_ACCOUNT: author,
    MIRELO_PRIVACY_POLICY_URL: privacy,
  } = settings;
  if (!source || !author) return <SiteLink to={privacy}>{t("Privacy Policy")}</SiteLink>;
  if (!privacy) return <MakerLine />;
  return (
    <span>
      <RichText
        text={WITH_POLICY}
        values={[`@${author}`]}
        components={[
          <SiteLink key="source" to={source} />,
          <AccountLink key="author" account={author} />,
          <SiteLink key="privacy" to={privacy} />,
        ]}
      />
    </span>
  );
}

/** "Built by" somebody, whose account and work are a press away. */
export function MakerLine() {
  const { MIRELO_SOURCE_URL: source, MIRELO_AUTHOR_ACCOUNT: author } = settings;
  if (!source || !author) return null;
  return (
    <span>
      <RichText
        text="<0>Built</0> by <1>{0}</1>"
        values={[`@${author}`]}
        components={[<SiteLink key="source" to={source} />, <AccountLink key="author" account={author} />]}
      />
    </span>
  );
}

/** The pages around the client: how to support it, what is new, what becomes of the user's data. */
export function SiteLinks() {
  const other = settings.MIRELO_OTHER_DONATION_URL;
  const links: [address: string | undefined, text: string][] = [
    [settings.MIRELO_SPONSOR_URL, t("Sponsor")],
    [settings.MIRELO_DONATE_URL, t("Donate")],
    [other, other ? getDomain(other) : ""],
    [settings.MIRELO_CHANGES_URL, t("What's new")],
    [settings.MIRELO_PRIVACY_POLICY_URL, t("Privacy Policy")],
  ];
  return links
    .filter(([address]) => address)
    .flatMap(([address, text], position) => [
      position > 0 && " · ",
      <SiteLink key={text} to={address}>
        {text}
      </SiteLink>,
    ]);
}
