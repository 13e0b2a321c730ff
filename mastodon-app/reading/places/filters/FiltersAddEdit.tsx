import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../../core/api/clients.ts";
import { getReason } from "../../../core/api/getReason.ts";
import { getAPIVersions } from "../../../core/api/instance.ts";
import { removeOnce } from "../../../core/api/removeOnce.ts";
import { writeForCertain } from "../../../core/api/writeForCertain.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { type Message, msg, t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { formatUnit } from "../../../core/kit/numbers.ts";
import { EditFooter } from "../../../core/kit/sheets/EditFooter.tsx";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { readKeptTexts, type Tries, useKeptTexts, useTries } from "../../../core/kit/sheets/useKeptTexts.ts";
import { randomId } from "../../../core/util/randomId.ts";
import { ExpiryText } from "./ExpiryText.tsx";
import { createFilterRequest, type Filter, type KeywordRow } from "./filterRequest.ts";

const FOCUS_DELAY_MS = 10;
const MODEST = new Set(["thread", "account"]);

const CONTEXTS: readonly (readonly [string, Message])[] = [
  ["home", msg("Home and lists")],
  ["public", msg("Public timelines")],
  ["notifications", msg("Notifications")],
  ["thread", msg("Conversations")],
  ["account", msg("Profiles")],
];

const EXPIRIES: readonly (readonly [number, () => string])[] = [
  [0, () => t("Never")],
  [1800, formatUnit(30, "minute")],
  [3600, formatUnit(1, "hour")],
  [21_600, formatUnit(6, "hour")],
  [43_200, formatUnit(12, "hour")],
  [86_400, formatUnit(24, "hour")],
  [604_800, formatUnit(7, "day")],
  [2_592_000, formatUnit(30, "day")],
];

const ACTIONS: readonly (readonly [string, Message])[] = [
  ["blur", msg("obscured (media only)")],
  ["warn", msg("minimized")],
  ["hide", msg("hidden")],
];

/** Words that stand in sentences without a space around them, or with endings: as whole words they are hardly ever found. */
const JOINED = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Thai}\p{sc=Laoo}\p{sc=Khmr}\p{sc=Mymr}]/u;

const NEW = "new ";
const createRow = (key = NEW + randomId()): KeywordRow => ({ key, keyword: "", wholeWord: true });

/** The rows of a filter, and those that stood there when a phone ended the page; their texts come back by themselves. */
function startRows(filter: Filter | undefined, name: string): KeywordRow[] {
  const rows = filter?.keywords.map((keyword) => ({ ...keyword, key: keyword.id })) ?? [];
  const added = Object.keys(readKeptTexts(name) ?? {}).filter((key) => key.startsWith(NEW));
  return [...rows, ...added.map(createRow)];
}

export interface FiltersAddEditProps {
  /** Absent for a new filter */
  filter?: Filter;
  /** The filters that were there when the sheet opened */
  listed: readonly Filter[];
  onClose: (result?: { state: "success"; filter?: Filter }) => void;
}

/** Makes, changes or deletes a filter. */
export function FiltersAddEdit({ filter, listed, onClose }: FiltersAddEditProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("default");
  const keptName = `filter ${filter?.id}`;
  const [rows, setRows] = useState<readonly KeywordRow[]>(() => startRows(filter, keptName));
  const form = useKeptTexts(keptName);
  const tries = useTries(form, keptName);
  const [removedIds, setRemovedIds] = useState<readonly string[]>([]);
  const list = useRef<HTMLUListElement>(null);
  const title = useRef<HTMLInputElement>(null);
  // Nothing else can be done with a new one first.
  useEffect(() => {
    if (!filter) title.current?.focus();
  }, []);
  const isLoading = state === "loading";
  const canBlur = Number(getAPIVersions().mastodon ?? 0) >= 5;
  const { filters } = clientApi().masto.v2;

  function addRow() {
    setRows([...rows, createRow()]);
    setTimeout(
      () => [...(list.current?.querySelectorAll<HTMLElement>('input[type="text"]') ?? [])].at(-1)?.focus(),
      FOCUS_DELAY_MS,
    );
  }

  function removeRow({ key, id }: KeywordRow) {
    setRows(rows.filter((row) => row.key !== key));
    if (id) setRemovedIds([...removedIds, id]);
  }

  const changeRow = (key: string, changes: Partial<KeywordRow>) =>
    setRows((now) => now.map((row) => (row.key === key ? { ...row, ...changes } : row)));

  function changeKeyword({ key, keyword: before }: KeywordRow, keyword: string) {
    const becomesJoined = JOINED.test(keyword) && !JOINED.test(before);
    changeRow(key, { keyword, ...(becomesJoined && { wholeWord: false }) });
  }

  /** What the server holds: after changes made elsewhere, or after a try whose answer was lost. */
  async function findPresent(before: Tries | undefined): Promise<Filter | undefined> {
    if (filter) return filters.$select(filter.id).fetch();
    if (!before) return undefined;
    const present: Filter[] = await filters.list();
    return present.find(({ id, title }) => before.titles.includes(title) && !before.listedIDs.includes(id));
  }

  async function handleSubmit(event: Event) {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    const data = new FormData(event.currentTarget);
    const title = String(data.get("title") ?? "");
    const context = data.getAll("context").map(String);
    if (!title || context.length === 0) return;
    // Phones put a space behind a word that they suggest. With it, the word would be found only before another one.
    const trimmed = rows.map((row) => (row.wholeWord ? { ...row, keyword: row.keyword.trim() } : row));
    setState("loading");
    try {
      const isFirst = !tries.read(title);
      const saved = await writeForCertain(async () => {
        const before = tries.read(title);
        const present = await findPresent(before);
        const tried = before?.keywords ?? [];
        const input = {
          title,
          context,
          expiry: String(data.get("expiry") ?? ""),
          filterAction: data.get("action") as string | null,
          rows: trimmed,
          removedIds,
          present,
          tried,
        };
        // After a try, what differs from the server's copy is what the user has corrected since.
        const seen = isFirst ? filter : present;
        // The kit's types know fewer actions than servers do.
        const request = createFilterRequest(input, seen, Date.now()) as mastodon.rest.v2.CreateFilterParams;
        const target = filter ?? present;
        const added = trimmed.filter(({ id }) => !id).map(({ keyword }) => keyword);
        const { titles, listedIDs } = before ?? { titles: [], listedIDs: listed.map(({ id }) => id) };
        tries.note(title, { titles, listedIDs, keywords: [...tried, ...added] });
        return target ? filters.$select(target.id).update(request) : filters.create(request);
      });
      onClose({ state: "success", filter: saved });
    } catch (error) {
      setState("error");
      alert(getReason(error) ?? (filter ? t("Unable to edit filter") : t("Unable to create filter")));
    }
  }

  async function handleDelete() {
    if (!filter) return;
    setState("loading");
    try {
      await removeOnce(() => filters.$select(filter.id).remove());
      onClose({ state: "success" });
    } catch {
      setState("error");
      alert(t("Unable to delete filter."));
    }
  }

  return (
    <Sheet
      id="filters-add-edit-modal"
      title={filter ? t("Edit filter") : t("New filter")}
      onClose={() => onClose()}
      isSaving={isLoading}
    >
      <form ref={form} class="filter-form" onSubmit={handleSubmit}>
        <label>
          <b>{t("Title")}</b>
          <input
            ref={title}
            type="text"
            name="title"
            required
            defaultValue={filter?.title ?? ""}
            disabled={isLoading}
            dir="auto"
          />
        </label>
        <section>
          {rows.length > 0 ? (
            <ul ref={list} class="filter-rows">
              {rows.map((row) => (
                <li key={row.key}>
                  <input
                    type="text"
                    name={row.key}
                    required
                    aria-label={t("Keyword")}
                    value={row.keyword}
                    disabled={isLoading}
                    dir="auto"
                    onInput={({ currentTarget }) => changeKeyword(row, currentTarget.value)}
                  />
                  <label>
                    <input
                      type="checkbox"
                      name={`whole ${row.key}`}
                      checked={row.wholeWord}
                      disabled={isLoading}
                      onChange={({ currentTarget }) =>
                        changeRow(row.key, { wholeWord: currentTarget.checked })
                      }
                    />{" "}
                    {t("Whole word")}
                  </label>
                  <button
                    type="button"
                    class="icon-btn danger"
                    disabled={isLoading}
                    onClick={() => removeRow(row)}
                  >
                    <Icon icon="x" alt={t("Remove")} />
                  </button>
                </li>
              ))}
            </ul>
          ) : (
            <p class="insignificant">{t("No keywords. Add one.")}</p>
          )}
          <footer>
            <button type="button" class="btn plain" disabled={isLoading} onClick={addRow}>
              {t("Add keyword")}
            </button>
            {rows.length > 1 && (
              <small class="insignificant">
                {t("{0, plural, one {# keyword} other {# keywords}}", [rows.length])}
              </small>
            )}
          </footer>
        </section>
        <fieldset>
          <legend>{t("Filter from…")}</legend>
          {CONTEXTS.map(([value, label]) => (
            <label key={value} class={MODEST.has(value) ? "insignificant" : undefined}>
              <input
                type="checkbox"
                name="context"
                value={value}
                defaultChecked={filter ? filter.context.some((one) => one === value) : true}
                disabled={isLoading}
              />{" "}
              {t(label)}
              {MODEST.has(value) && "*"}
            </label>
          ))}
          <small class="insignificant">{t("* Not implemented yet")}</small>
        </fieldset>
        <section>
          {filter && (
            <p>
              <RichText
                text="Status: <0><1/></0>"
                components={[
                  <b key="0" />,
                  <ExpiryText key="1" expiresAt={filter.expiresAt} showNeverExpires />,
                ]}
              />
            </p>
          )}
          <label>
            {filter ? t("Change expiry") : t("Expiry")}{" "}
            <select name="expiry" disabled={isLoading}>
              {filter && <option value="" />}
              {EXPIRIES.map(([seconds, getLabel]) => (
                <option key={seconds} value={seconds}>
                  {getLabel()}
                </option>
              ))}
            </select>
          </label>
        </section>
        <fieldset>
          <legend>{t("Filtered post will be…")}</legend>
          {ACTIONS.filter(([value]) => value !== "blur" || canBlur).map(([value, label]) => (
            <label key={value}>
              <input
                type="radio"
                name="action"
                value={value}
                defaultChecked={isChosen(value, filter)}
                disabled={isLoading}
              />{" "}
              {t(label)}
            </label>
          ))}
        </fieldset>
        <EditFooter
          isLoading={isLoading}
          question={t("Delete this filter?")}
          onDelete={filter && (() => void handleDelete())}
        />
      </form>
    </Sheet>
  );
}

/** Whatever the client doesn't know is shown as the mildest action. */
const isChosen = (value: string, filter: Filter | undefined) =>
  value === "warn" ? !["blur", "hide"].includes(filter?.filterAction ?? "") : filter?.filterAction === value;
