import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { forgetAnswers } from "../../core/api/forgetAnswers.ts";
import { getReason } from "../../core/api/getReason.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import { t } from "../../core/i18n/t.ts";
import { ListExclusiveBadge } from "../../core/kit/ListExclusiveBadge.tsx";
import { EditFooter } from "../../core/kit/sheets/EditFooter.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { type Tries, useKeptTexts, useTries } from "../../core/kit/sheets/useKeptTexts.ts";
import {
  addListToCache,
  fetchLists,
  getLists,
  removeListFromCache,
  updateListInCache,
} from "../../core/state/lists.ts";
import { mergeChanges } from "../../core/util/mergeChanges.ts";
import "../../core/kit/sheets/sheetForm.css";

type List = mastodon.v1.List;

/** The kit's type leaves out that a list can keep its posts out of the home timeline. */
type ListParams = { title: string; repliesPolicy: List["repliesPolicy"]; exclusive: boolean };

export type ListResult = { state: "success"; list: List } | { state: "deleted" };

export interface ListAddEditSheetProps {
  /** Absent for a new one */
  list?: List;
  onClose: (result?: ListResult) => void;
}

const offersExclusive = () =>
  supportsFeature("@mastodon/list-exclusive") || supportsFeature("@gotosocial/list-exclusive");

const isPolicy = (value: unknown): value is List["repliesPolicy"] =>
  value === "list" || value === "followed" || value === "none";

/** Makes, changes or deletes a list. */
export function ListAddEditSheet({ list, onClose }: ListAddEditSheetProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("default");
  const keptName = `list ${list?.id}`;
  // Asked before the first try, to tell afterwards whether that one has made a list all the same.
  const [listedBefore] = useState(() => (list ? [] : fetchLists().catch(getLists)));
  const name = useRef<HTMLInputElement>(null);
  // Nothing else can be done with a new one first.
  useEffect(() => {
    if (!list) name.current?.focus();
  }, []);
  const isLoading = state === "loading";
  const form = useKeptTexts(keptName);
  const tries = useTries(form, keptName);
  const { lists } = clientApi().masto.v1;

  /** The list that a try whose answer was lost has made. */
  async function findFirst({ titles, listedIDs }: Tries): Promise<List | undefined> {
    const now = await lists.list();
    return now.find(({ id, title }) => titles.includes(title) && !listedIDs.includes(id));
  }

  async function handleSubmit(event: Event) {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    const data = new FormData(event.currentTarget);
    // Some servers leave out spaces around it; the list of a lost answer is looked for by its title.
    const [title, policy] = [String(data.get("title") ?? "").trim(), data.get("replies_policy")];
    const params: ListParams = {
      title,
      repliesPolicy: isPolicy(policy) ? policy : "list",
      // Without the box the list stays as it is.
      exclusive: offersExclusive() ? data.get("exclusive") === "on" : Boolean(list?.exclusive),
    };
    setState("loading");
    try {
      // After a try, what differs from the server's copy is what the user has corrected since.
      const isFirst = !tries.read(title);
      const saved = await writeForCertain(async () => {
        // The service worker would answer with what it has kept.
        await forgetAnswers();
        const before = tries.read(title);
        const known = list ? await lists.$select(list.id).fetch() : before && (await findFirst(before));
        tries.note(title, before ?? { titles: [], listedIDs: (await listedBefore).map(({ id }) => id) });
        const wanted = list && known && isFirst ? mergeChanges(params, list, known) : params;
        return known ? lists.$select(known.id).update(wanted) : lists.create(wanted);
      });
      if (list) updateListInCache(saved);
      else addListToCache(saved);
      setState("default");
      onClose({ state: "success", list: saved });
    } catch (error) {
      setState("error");
      alert(getReason(error) ?? (list ? t("Unable to edit list.") : t("Unable to create list.")));
    }
  }

  async function handleDelete() {
    if (!list) return;
    setState("loading");
    try {
      await removeOnce(() => lists.$select(list.id).remove());
      await removeListFromCache(list.id);
      setState("default");
      onClose({ state: "deleted" });
    } catch {
      setState("error");
      alert(t("Unable to delete list."));
    }
  }

  return (
    <Sheet
      id="list-add-edit-container"
      title={list ? t("Edit list") : t("New list")}
      onClose={() => onClose()}
      isSaving={isLoading}
    >
      <form ref={form} class="sheet-form" onSubmit={handleSubmit}>
        <label>
          {t("Name")}
          <input
            ref={name}
            type="text"
            name="title"
            required
            defaultValue={list?.title ?? ""}
            disabled={isLoading}
            dir="auto"
          />
        </label>
        <select
          name="replies_policy"
          required
          aria-label={t("Replies")}
          defaultValue={list?.repliesPolicy ?? "list"}
          disabled={isLoading}
        >
          <option value="list">{t("Show replies to list members")}</option>
          <option value="followed">{t("Show replies to people I follow")}</option>
          <option value="none">{t("Don't show replies")}</option>
        </select>
        {offersExclusive() && (
          <label>
            <input
              type="checkbox"
              name="exclusive"
              defaultChecked={Boolean(list?.exclusive)}
              disabled={isLoading}
            />
            <span>
              <ListExclusiveBadge /> {t("Hide posts on this list from Home/Following")}
            </span>
          </label>
        )}
        <EditFooter
          isLoading={isLoading}
          question={t("Delete this list?")}
          onDelete={list && (() => void handleDelete())}
        />
      </form>
    </Sheet>
  );
}
