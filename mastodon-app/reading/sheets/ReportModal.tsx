/*
 * Draws the form for reporting an account or one of its posts and sends the report through the
 * user's own server. The chosen category is held in state for the stamp and the rule boxes, but
 * what goes out is read from the form's fields by readRequest, so the field names there and in the
 * markup must agree. Two of the three submit buttons also start a mute or a block, which runs
 * beside the report and has its own notices. The sheet closes once the report has been accepted;
 * after a failure it stays open.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { getCurrentInstance } from "../../core/api/instance.ts";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { useKeptTexts } from "../../core/kit/sheets/useKeptTexts.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { StatusView } from "../post/StatusView.tsx";
import { type Rule, translateRules } from "./translateRules.ts";
import "../../core/kit/sheets/sheetForm.css";
import { barPerson } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import "./report.css";

export interface ReportModalProps {
  /** As the user's own server knows it */
  account: mastodon.v1.Account;
  /**
   * Without a post the report is about the account itself, and the comment becomes a required
   * field.
   */
  post?: mastodon.v1.Status | null;
  onClose: () => void;
}

/**
 * The order here is the order of the radio buttons. The Category type is derived from this list,
 * so a new entry doesn't compile until it has its texts below.
 */
const REPORT_CATEGORY_LIST = ["spam", "legal", "violation", "other"] as const;
type Category = (typeof REPORT_CATEGORY_LIST)[number];

/**
 * These are messages, not finished texts: they go through `t` when the form is drawn. A category
 * without a stamp, such as "other", puts none on the preview.
 */
const REPORT_CATEGORY_TEXTS: Record<Category, { label: Message; description: Message; stamp?: Message }> = {
  spam: {
    label: msg("Spam"),
    description: msg("Malicious links, fake engagement, or repetitive replies"),
    stamp: msg("Spam"),
  },
  legal: {
    label: msg("Illegal"),
    description: msg("Violates the law of your or the server's country"),
    stamp: msg("Illegal"),
  },
  violation: {
    label: msg("Server rule violation"),
    description: msg("Breaks specific server rules"),
    stamp: msg("Violation"),
  },
  other: { label: msg("Other"), description: msg("Issue doesn't fit other categories") },
};

/**
 * Used as the field's maxLength, which counts UTF-16 units: many an emoji takes two or more of the
 * 1000.
 */
const COMMENT_LIMIT = 1000;

/** Whoever is reported is muted or blocked with the same press. */
type Extra = "mute" | "block";

function readRequest(data: FormData, account: mastodon.v1.Account, post: ReportModalProps["post"]) {
  // Looking the value up in the list gives it the Category type without a cast; a missing or
  // unknown one becomes "other".
  const category = REPORT_CATEGORY_LIST.find((one) => one === data.get("category")) ?? "other";
  // The boxes are named rule_ids[0], rule_ids[1] and so on, and FormData holds just the ticked
  // ones. Ticking the first and third of three rules gives two ids, in the order of the rules.
  const ruleIds = [...data].filter(([name]) => name.startsWith("rule_ids")).map(([, id]) => String(id));
  // Boxes that were ticked and then hidden are still in the form data, hence the check of the
  // category before the rule ids are added. An empty comment becomes undefined, and a ticked
  // checkbox without a value of its own reads "on".
  return {
    accountId: account.id,
    ...(post && { statusIds: [post.id] }),
    category,
    comment: String(data.get("comment") ?? "") || undefined,
    ...(category === "violation" && { ruleIds }),
    ...(data.get("forward") === "on" && { forward: true }),
  };
}

/** Tells the moderators of the user's server about an account, or about one of its posts. */
export function ReportModal({ account, post, onClose }: ReportModalProps) {
  const [isLoading, setLoading] = useState(false);
  // The key names both account and post, so that a text begun about one post doesn't turn up in
  // the report of another.
  const form = useKeptTexts(`report ${account.id} ${post?.id}`);
  const [category, setCategory] = useState<Category>();
  const { domain: ownDomain, rules } = getCurrentInstance();
  const [username = "", domain] = account.acct.split("@");
  const { masto } = clientApi();
  const stamp = category && REPORT_CATEGORY_TEXTS[category].stamp;
  // Without any rules the category "violation" is not offered, as it could never meet the demand
  // for at least one ticked rule.
  const shownRules = translateRules(rules as readonly Rule[] | undefined, getInterfaceLanguage());

  async function handleSubmit(event: SubmitEvent) {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    // Must be read before the first await: by then the redraw has disabled the fields, and
    // FormData leaves disabled fields out.
    const request = readRequest(new FormData(event.currentTarget), account, post);
    setLoading(true);
    try {
      await masto.v1.reports.create(request);
      showToastNotice(post ? t("Post reported") : t("Profile reported"));
      onClose();
    } catch (error) {
      const failed = post ? t("Unable to report post") : t("Unable to report profile");
      // The reason drawn from the error goes first; the general sentence stands in when there is
      // none.
      showToastNotice(getReason(error) ?? failed);
    } finally {
      setLoading(false);
    }
  }

  /** Goes out with the press, whatever becomes of the report. */
  async function keepAway(extra: Extra) {
    // Called from the button's click, which comes before the form's submit event. Neither request
    // waits for the other, so one may fail while the other succeeds.
    const requests = masto.v1.accounts.$select(account.id);
    const isMute = extra === "mute";
    try {
      // The answer is the new relationship. Stored under the account's id, it reaches whatever
      // reads the shared state.
      states.relationships[account.id] = await (isMute ? requests.mute() : requests.block());
      // Comes after the await, so that nobody is barred here when the server has refused.
      barPerson(account, isMute ? "muted_account" : "blocked_account");
      showToastNotice(isMute ? t("Muted {username}", { username }) : t("Blocked {username}", { username }));
    } catch {
      showToastNotice(
        isMute ? t("Unable to mute {username}", { username }) : t("Unable to block {username}", { username }),
      );
    }
  }

  return (
    <Sheet
      id="report-modal-container"
      title={post ? t("Report Post") : t("Report @{username}", { username })}
      onClose={onClose}
      isSaving={isLoading}
    >
      <div class="report-preview">
        {post ? (
          <StatusView status={post} size="s" previewMode readOnly />
        ) : (
          <AccountBlock account={account} avatarSize="xxl" useAvatarStatic showStats showActivity />
        )}
        {stamp && (
          <span class="rubber-stamp" key={category} aria-hidden="true">
            {t(stamp)}
            <small>{t("Pending review")}</small>
          </span>
        )}
      </div>
      <form ref={form} class="sheet-form report-form" onSubmit={handleSubmit}>
        <fieldset disabled={isLoading}>
          <legend>
            {post ? t("What's the issue with this post?") : t("What's the issue with this profile?")}
          </legend>
          {REPORT_CATEGORY_LIST.filter((one) => one !== "violation" || shownRules.length > 0).map((one) => (
            <div key={one}>
              <label class="report-category">
                <input
                  type="radio"
                  name="category"
                  value={one}
                  required
                  checked={category === one}
                  onChange={() => setCategory(one)}
                />
                <span>
                  {t(REPORT_CATEGORY_TEXTS[one].label)}&nbsp;
                  <small class="insignificant">{t(REPORT_CATEGORY_TEXTS[one].description)}</small>
                </span>
              </label>
              {one === "violation" && <RuleBoxes rules={shownRules} isWanted={category === one} />}
            </div>
          ))}
        </fieldset>
        <label>
          {t("Additional info")}
          <textarea
            name="comment"
            rows={1}
            maxLength={COMMENT_LIMIT}
            required={!post}
            disabled={isLoading}
            dir="auto"
          />
        </label>
        {domain && domain !== ownDomain && (
          <label>
            <input type="checkbox" class="switch" name="forward" disabled={isLoading} />
            <span>
              <RichText
                text="Forward to <0>{domain}</0>"
                values={{ domain }}
                components={[<i key="domain" />]}
              />
            </span>
          </label>
        )}
        <footer>
          <button type="submit" class="btn primary" disabled={isLoading}>
            {t("Send Report")}
          </button>
          <button type="submit" class="btn plain" disabled={isLoading} onClick={() => void keepAway("mute")}>
            <span>
              <RichText
                text="Send Report <0>+ Mute profile</0>"
                components={[<small key="0" class="ib" />]}
              />
            </span>
          </button>
          <button type="submit" class="btn plain" disabled={isLoading} onClick={() => void keepAway("block")}>
            <span>
              <RichText
                text="Send Report <0>+ Block profile</0>"
                components={[<small key="0" class="ib" />]}
              />
            </span>
          </button>
          <Loader hidden={!isLoading} />
        </footer>
      </form>
    </Sheet>
  );
}

interface RuleBoxesProps {
  rules: ReturnType<typeof translateRules>;
  /** Out of sight they stay as they are, for somebody who comes back to them. */
  isWanted: boolean;
}

/** Which rules were broken: at least one. */
function RuleBoxes({ rules, isWanted }: RuleBoxesProps) {
  // Serves the `required` marks; the ids that are sent come from the boxes themselves. While
  // nothing is ticked every visible box is required, and the first tick frees them all. Hidden
  // boxes must not be required, or the browser would hold back the form over a field that nobody
  // can see.
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  return (
    <div class="report-rules" hidden={!isWanted}>
      {rules.map(({ id, text, _translatedText }, index) => (
        <label key={id}>
          <input
            type="checkbox"
            name={`rule_ids[${index}]`}
            value={id}
            required={isWanted && checked.size === 0}
            onChange={({ currentTarget }) => {
              // A copy, because state is compared by identity: changing the old set in place would
              // not redraw the boxes.
              const next = new Set(checked);
              if (currentTarget.checked) next.add(id);
              else next.delete(id);
              setChecked(next);
            }}
          />
          <span dir="auto">{_translatedText || text}</span>
        </label>
      ))}
    </div>
  );
}
