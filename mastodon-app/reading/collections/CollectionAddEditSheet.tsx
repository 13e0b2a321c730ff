/*
 * Holds the form that creates, edits or deletes a collection and reports the outcome through
 * onClose. The fields are uncontrolled: their texts live in the form, which useKeptTexts is
 * attached to, and are read on submit. For an existing collection only the differences are sent.
 * For a new one the tries noted under the same kept name are looked at first, so that a repeated
 * save can continue with a collection that an earlier try has already made. While a request runs
 * the fields are locked, and a failure leaves the sheet open with its contents.
 */
import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import { languageName } from "../../core/i18n/languageName.ts";
import { LANGUAGES } from "../../core/i18n/languages.ts";
import { t } from "../../core/i18n/t.ts";
import "../../core/kit/graphemeInput.ts";
import "../../core/kit/graphemeInput.css";
import { EditFooter } from "../../core/kit/sheets/EditFooter.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { type Tries, useKeptTexts, useTries } from "../../core/kit/sheets/useKeptTexts.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import "./collections.css";

export type Collection = mastodon.v1.Collection;

/**
 * A deletion carries no collection, so callers have to check the state before they read one.
 */
export type CollectionResult = { state: "success"; collection: Collection } | { state: "deleted" };

export interface CollectionAddEditSheetProps {
  /** Absent for a new one */
  collection?: Collection;
  /**
   * Called without a result when the sheet is closed with nothing saved.
   */
  onClose: (result?: CollectionResult) => void;
}

/** "日本語 - Japanese" */
function getLanguageLabel([code, english, native]: readonly [string, string, string]): string {
  const shown = languageName({ code, fallback: english });
  // A language whose own name is also the shown one appears once, as "English" and not "English -
  // English".
  return shown === native ? shown : `${native} - ${shown}`;
}

/** A first try whose answer was lost: a collection of such a name that nobody is in. */
async function findFirst({ titles }: Tries): Promise<Collection | undefined> {
  // Without a current account there is no list to search, and the caller goes on to create.
  const id = getCurrentAccountID();
  if (!id) return undefined;
  const { collections } = await clientApi().masto.v1.accounts.$select(id).collections.list({ limit: 80 });
  // The name alone would not do, as the user may have an older collection called the same. Only
  // one without members can be the leftover of a lost try, so one that has any is never taken
  // over. The search covers a single page of up to 80.
  return (collections as Collection[]).find(
    (one) => titles.includes(one.name) && !one.itemCount && !one.items?.length,
  );
}

/**
 * The form's values in the shape the server is sent. A null language means that none is chosen.
 */
type Wanted = Pick<Collection, "name" | "description" | "sensitive" | "discoverable"> & {
  language: string | null;
};

/** What the user has changed, and no more: another device may have changed the rest. What was emptied is to be empty. */
function findChanges(before: Collection, wanted: Wanted): Partial<Wanted> {
  const { name, description, language, sensitive, discoverable } = before;
  // Brings the stored values into the form's shape before comparing. A missing description and an
  // empty field are both "", so an untouched field does not count as a change.
  const known: Wanted = {
    name,
    description: description ?? "",
    language: language ?? null,
    sensitive: sensitive === true,
    discoverable: Boolean(discoverable),
  };
  // If only the name goes from "Cats" to "Dogs", the result is just { name: "Dogs" }. If a
  // description is emptied, it holds description: "", which is sent and clears it.
  const fields = Object.keys(wanted) as (keyof Wanted)[];
  return Object.fromEntries(
    fields.filter((field) => wanted[field] !== known[field]).map((field) => [field, wanted[field]]),
  );
}

/** Makes, changes or deletes a collection. */
export function CollectionAddEditSheet({ collection, onClose }: CollectionAddEditSheetProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("default");
  const isLoading = state === "loading";
  // New collections have no id and so share one name for their kept texts, while each existing one
  // has its own.
  const keptName = `collection ${collection?.id}`;
  const form = useKeptTexts(keptName);
  const tries = useTries(form, keptName);
  const { collections } = clientApi().masto.v1;
  const firstField = useRef<HTMLInputElement>(null);
  useEffect(() => firstField.current?.focus(), []);

  async function handleSubmit(event: Event) {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    // Has to be read before the state turns to "loading": that disables fields, and FormData
    // leaves disabled fields out.
    const data = new FormData(event.currentTarget);
    const read = (name: string) => String(data.get(name) ?? "").trim();
    const name = read("name");
    // The required attribute lets a name of blanks through; after trimming it is empty and stops
    // here.
    if (!name) return;
    setState("loading");
    try {
      const [description, language] = [read("description"), read("language")];
      const wanted = {
        name,
        description,
        language: language || null,
        sensitive: data.get("sensitive") === "on",
        discoverable: data.get("visibility") === "public",
      };
      const answer = await writeForCertain(async () => {
        // Read before the note below is written, or the very first try would already look like a
        // repeated one. With nothing noted for this name, findFirst is skipped and no list is
        // fetched.
        const before = tries.read(name);
        const existing = collection ?? (before && (await findFirst(before)));
        // Noted before the request goes out, so that a try whose answer gets lost still leaves its
        // trace for the next one.
        tries.note(name, before ?? { titles: [], listedIDs: [] });
        // An edited collection and a rediscovered first try take the same way: both are updated
        // with just what differs. Only when there is neither is a new one made, with empty
        // description and language left out.
        return existing
          ? collections.$select(existing.id).update(findChanges(existing, wanted))
          : collections.create({
              ...wanted,
              description: description || undefined,
              language: language || undefined,
            });
      });
      setState("default");
      // The answer may wrap the collection or be the collection itself; both are accepted.
      onClose({ state: "success", collection: answer.collection ?? (answer as unknown as Collection) });
    } catch (error) {
      // Unlocks the fields again with what was typed, so the user can submit once more.
      setState("error");
      const failed = collection ? t("Unable to update collection.") : t("Unable to create collection.");
      showToastNotice(getReason(error) ?? failed);
    }
  }

  async function handleDelete() {
    // A new collection has nothing to delete, and the footer gets no handler for it either.
    if (!collection) return;
    setState("loading");
    try {
      await removeOnce(() => collections.$select(collection.id).remove());
      // Reached only when the removal went through. The state stays at "loading", which keeps the
      // form locked until the parent takes the sheet away.
      onClose({ state: "deleted" });
    } catch {
      setState("error");
      showToastNotice(t("Unable to delete collection."));
    }
  }

  return (
    <Sheet
      id="collection-add-edit-container"
      title={collection ? t("Edit collection") : t("New collection")}
      onClose={() => onClose()}
      isSaving={isLoading}
    >
      <form ref={form} class="collection-form" onSubmit={handleSubmit}>
        <label>
          {t("Name")}
          <grapheme-input>
            <input
              ref={firstField}
              type="text"
              name="name"
              required
              maxLength={40}
              defaultValue={collection?.name ?? ""}
              disabled={isLoading}
              dir="auto"
            />
          </grapheme-input>
        </label>
        <label>
          {t("Description")}
          <grapheme-input>
            <textarea
              name="description"
              rows={1}
              maxLength={100}
              defaultValue={collection?.description ?? ""}
              readOnly={isLoading}
              dir="auto"
            />
          </grapheme-input>
        </label>
        <div class="collection-toolbar">
          <select
            name="language"
            aria-label={t("Language")}
            defaultValue={collection?.language ?? ""}
            disabled={isLoading}
          >
            <option value="">{t("Language")}</option>
            <hr />
            {LANGUAGES.map((language) => (
              <option key={language[0]} value={language[0]}>
                {getLanguageLabel(language)}
              </option>
            ))}
          </select>
          <label>
            <input
              type="checkbox"
              name="sensitive"
              defaultChecked={collection?.sensitive === true}
              disabled={isLoading}
            />{" "}
            {t("Mark as sensitive")}
          </label>
          <select
            name="visibility"
            aria-label={t("Visibility")}
            defaultValue={!collection || collection.discoverable ? "public" : "unlisted"}
            disabled={isLoading}
          >
            <option value="public">{t("Public")}</option>
            <option value="unlisted">{t("Unlisted")}</option>
          </select>
        </div>
        <EditFooter
          isLoading={isLoading}
          question={t("Delete this collection?")}
          onDelete={collection && (() => void handleDelete())}
        />
      </form>
    </Sheet>
  );
}
