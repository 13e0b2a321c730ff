import type { mastodon } from "masto";
import { memo } from "preact/compat";
import { useContext } from "preact/hooks";
import { FilterContext, isFiltered } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { LazyShazam } from "../../core/kit/view/LazyShazam.tsx";
import { useTruncated } from "../../core/kit/view/useTruncated.ts";
import { type QuoteEntry, type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useBarredState } from "../../core/state/useBarredState.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { StatusView } from "./StatusView.tsx";
import { statusRoute } from "./statusRoute.ts";

const DEEPEST = 2;

interface ShownQuote extends QuoteEntry {
  quoteStatus?: StoredStatus;
}

const WITHHELD = new Set(["pending", "deleted", "unauthorized", "rejected", "revoked"]);
const REVEALABLE = new Set(["blocked_account", "blocked_domain", "muted_account"]);

function describeWithheld(reason: string, name = "", server = ""): string {
  if (reason === "filterHidden") return t("Post hidden by your filters");
  if (reason === "pending") return t("Post pending");
  if (reason === "revoked") return t("Post removed by author");
  if (!name) return t("Post unavailable");
  if (reason === "blocked_account") return t("Post hidden because you've blocked @{name}.", { name });
  if (reason === "muted_account") return t("Post hidden because you've muted @{name}.", { name });
  if (reason === "blocked_domain") {
    return t("Post hidden because you've blocked {domain}.", { domain: name.split("@")[1] ?? server });
  }
  return t("Post unavailable");
}

/** Native quotes all stay; of links to the same post the first. */
function dropRepeated(entries: readonly (QuoteEntry | undefined)[]): QuoteEntry[] {
  const seen = new Set<string | undefined>();
  return entries.filter((entry): entry is QuoteEntry => {
    if (!entry) return false;
    if (entry.native) return true;
    const isNew = !seen.has(entry.url);
    seen.add(entry.url);
    return isNew;
  });
}

export interface QuoteContainerProps {
  id: string;
  instance?: string;
  level?: number;
  /** Only the first */
  collapsed?: boolean;
  /** The post's own field, for posts that were never stored */
  fallbackQuote?: mastodon.v1.Status["quote"];
}

/** The posts that a post quotes, each in a card. */
export const QuoteContainer = memo(
  ({ id, instance, level = 0, collapsed = false, fallbackQuote }: QuoteContainerProps) => {
    const stored = useEntry(states.statusQuotes, statusKey(id, instance));
    const ref = useTruncated<HTMLDivElement>();
    const entries: ShownQuote[] = dropRepeated(stored ?? []);
    const quotedStatus =
      fallbackQuote && "quotedStatus" in fallbackQuote ? fallbackQuote.quotedStatus : undefined;
    if (entries.length === 0 && quotedStatus && level <= DEEPEST) {
      const { state } = fallbackQuote as { state?: string };
      entries.push({ id: quotedStatus.id, instance, native: true, state, quoteStatus: quotedStatus });
    }
    const [first] = entries;
    if (!first) return null;
    if (level > DEEPEST) return <ShallowQuote quote={first} />;
    return (
      <div
        ref={ref}
        class="status-card-container"
        data-read-more={t("Read more →")}
        data-state-post-ids={entries.map((entry) => statusKey(entry.id, entry.instance)).join(" ")}
      >
        {(collapsed ? [first] : entries).map((entry) => (
          <QuoteCard
            key={statusKey(entry.id, entry.instance) ?? `${entry.instance ?? ""}-${entry.state}`}
            quote={entry}
            level={level}
          />
        ))}
      </div>
    );
  },
);

export const QuoteCard = memo(({ quote, level = 0 }: { quote: ShownQuote; level?: number }) => {
  const { id, instance, native, state, quoteStatus, originalDomain } = quote;
  const key = statusKey(id, instance);
  const post = useEntry(states.statuses, key) ?? quoteStatus;
  const isRevealed = useEntry(states.revealedQuotes, key);
  const place = useContext(FilterContext);
  const decision = post && post.account.id !== getCurrentAccountID() && isFiltered(post.filtered, place);
  const isHidden = Boolean(decision && decision.action === "hide");
  const barredState = useBarredState(post?.account);
  const reason = isHidden
    ? "filterHidden"
    : state && (WITHHELD.has(state) || REVEALABLE.has(state))
      ? state
      : barredState;
  const canReveal = Boolean(reason && REVEALABLE.has(reason));
  const mark = native ? " quote-post-native" : "";

  if (reason && !(canReveal && isRevealed)) {
    return (
      <div class={`status-card-unfulfilled${canReveal || isHidden ? " status-card-ghost" : ""}${mark}`}>
        <Icon icon="quote" />{" "}
        <i>{describeWithheld(reason, (quote.account ?? post?.account)?.acct, instance)}</i>
        {canReveal && key && (
          <button
            type="button"
            class="btn plain small"
            onClick={(event) => {
              event.preventDefault();
              event.stopPropagation();
              states.revealedQuotes[key] = true;
            }}
          >
            {t("Show anyway")}
          </button>
        )}
      </div>
    );
  }
  if (!id || !post) return null;
  const card = (
    <Link to={statusRoute(id, instance)} class={`status-card-link${mark}`} data-read-more={t("Read more →")}>
      <StatusView
        {...(quoteStatus ? { status: quoteStatus } : { statusID: id })}
        instance={instance}
        size="s"
        quoted={level + 1}
        quoteDomain={originalDomain}
        enableCommentHint
      />
    </Link>
  );
  return native ? card : <LazyShazam id={`${instance}/${id}`}>{card}</LazyShazam>;
});

/** Where quotes go too deep, only whom is quoted. */
export function ShallowQuote({ quote }: { quote: QuoteEntry }) {
  if (!quote.account) return null;
  return (
    <div class="status-card-container">
      <div class={quote.native ? "quote-post-native" : undefined}>
        <div class="status-card status-shallow-card">
          <NameText account={quote.account} instance={quote.instance} showAvatar />{" "}
          <span class="insignificant">…</span>
        </div>
      </div>
    </div>
  );
}
