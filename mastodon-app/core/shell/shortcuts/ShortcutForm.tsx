/*
 * A sheet with a form that builds one shortcut and hands it to the caller, which does the storing;
 * only removal is done from here. The chosen type is state, because it decides which other fields
 * are shown and what is fetched for them. Those fields are uncontrolled: they get a starting
 * value, and their content is read from the form element when it is submitted. Texts kept under a
 * name made from the shortcut come before the stored type when the form opens.
 */
import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { Sheet } from "../../kit/sheets/Sheet.tsx";
import { readKeptTexts, useKeptTexts } from "../../kit/sheets/useKeptTexts.ts";
import { fetchFollowedTags } from "../../state/followedTags.ts";
import { getLists } from "../../state/lists.ts";
import type { Shortcut } from "../../state/states.ts";
import { cleanServerName } from "../../util/domain.ts";
import { replaceShortcut } from "./replaceShortcut.ts";
import {
  readShortcut,
  SHORTCUT_TYPE_NOTES,
  SHORTCUT_TYPE_PARAMS,
  SHORTCUT_TYPE_TITLES,
  SHORTCUT_TYPES,
  type ShortcutField,
  type ShortcutType,
} from "./shortcutTypes.ts";

export interface ShortcutFormProps {
  /** The one to change; absent for a new one */
  shortcut?: Shortcut;
  disabled?: boolean;
  onSubmit: (outcome: { result: Shortcut; mode: "edit" | "add" }) => void;
  onClose?: () => void;
}

interface FieldProps {
  field: ShortcutField;
  value: string;
  disabled: boolean;
}

/**
 * Ties the hashtag input to the datalist of followed tags, which is rendered apart from it in the
 * form.
 */
const TAGS_ID = "followed-hashtags-datalist";

/**
 * The value is only a starting one; later changes live in the input itself. The form keys each
 * field by type and name, so choosing another type mounts new inputs instead of carrying the old
 * text over.
 */
function Field({ field, value, disabled }: FieldProps) {
  const { name, label, type, placeholder, isRequired } = field;
  // The two signs are the same in every language; other labels are messages to translate.
  const text = label === "#" || label === "@" ? label : t(label);
  if (type === "checkbox") {
    return (
      <label>
        <span>{text}</span>
        <input
          type="checkbox"
          class="switch"
          name={name}
          defaultChecked={value === "on"}
          disabled={disabled}
        />
      </label>
    );
  }
  return (
    <label>
      <span>{text}</span>
      <input
        type="text"
        name={name}
        defaultValue={value}
        placeholder={typeof placeholder === "string" ? findPlaceholder(placeholder) : undefined}
        required={isRequired}
        disabled={disabled}
        list={name === "hashtag" ? TAGS_ID : undefined}
        autocorrect="off"
        autocapitalize="off"
        spellcheck={false}
        dir="auto"
      />
    </label>
  );
}

/** Marked texts are translated; an example of a handle is the same everywhere. */
const findPlaceholder = (placeholder: NonNullable<ShortcutField["placeholder"]>) =>
  /@/.test(placeholder) ? placeholder : t(placeholder as Parameters<typeof t>[0]);

/**
 * Reads the named controls as trimmed texts. An unchecked checkbox is absent from the form data
 * and a checked one gives "on", the value that Field compares with. Tags lose their signs and are
 * parted by single spaces: "#cats  #dogs" becomes "cats dogs".
 */
function readForm(form: HTMLFormElement): Shortcut | null {
  const fields = [...new FormData(form)].map(([name, value]) => [name, String(value).trim()]);
  const { type, ...others }: Record<string, string> = Object.fromEntries(fields);
  // The empty option of the type select means that nothing was chosen yet.
  if (!type) return null;
  return {
    type,
    ...others,
    // People write tags with their sign.
    ...(others.hashtag !== undefined && { hashtag: others.hashtag.replace(/[\s#＃]+/g, " ").trim() }),
    ...(others.instance !== undefined && { instance: cleanServerName(others.instance) }),
  };
}

/** Adds a shortcut, or changes one. */
export function ShortcutForm({ shortcut, disabled = false, onSubmit, onClose }: ShortcutFormProps) {
  const known = readShortcut(shortcut);
  // Each shortcut has its own kept texts, found by its content. All new ones share the name
  // "shortcut undefined".
  const keptName = `shortcut ${JSON.stringify(shortcut)}`;
  const [type, setType] = useState<ShortcutType | "">(() => {
    // What else is asked depends on it.
    const kept = readKeptTexts(keptName)?.type;
    // Both sources go through readShortcut, so a type it cannot read falls back to the empty
    // choice.
    return readShortcut(typeof kept === "string" ? { type: kept } : shortcut)?.type ?? "";
  });
  const form = useKeptTexts(keptName);
  const [lists, setLists] = useState<mastodon.v1.List[]>([]);
  const [tags, setTags] = useState<string[]>([]);
  const [state, setState] = useState<"default" | "loading" | "error">("default");
  // Stored values count only while the stored type is chosen. When a hashtag shortcut is turned
  // into a list, the list starts empty; going back to the hashtag brings its stored values again.
  const fields = known?.type === type ? known.fields : {};

  useEffect(() => {
    if (type === "list") {
      // While the lists load, the list select and the submit button are disabled. A disabled
      // select is missing from the form data, so submitting then would lose the list's id.
      setState("loading");
      void getLists().then((found) => {
        setLists(found);
        setState("default");
      });
    }
    if (type === "hashtag") {
      // The tags are only suggestions for the input, so a failure is ignored and the field works
      // without them.
      fetchFollowedTags().then(
        (found) => setTags(found.map(({ name }) => name)),
        () => {},
      );
    }
  }, [type]);

  function handleSubmit(event: Event) {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    const result = readForm(event.currentTarget);
    // A text of signs alone, such as "#", satisfies the required input but is empty after
    // cleaning, so it is refused here. For types without a hashtag the value is undefined and
    // passes.
    if (!result || result.hashtag === "") return;
    onSubmit({ result, mode: shortcut ? "edit" : "add" });
    onClose?.();
  }

  function remove() {
    // Called without a second argument, as there is no shortcut to put in its place.
    if (shortcut) replaceShortcut(shortcut);
    onClose?.();
  }

  // Also the key of the list select: when loading ends, the select is mounted anew and its default
  // is applied to the options that have arrived.
  const isLoading = state === "loading";
  // An id that is not among the lists, such as one from another account, gets an option of its own
  // showing the bare id. Otherwise the select could not hold it, and saving would drop it.
  const isListKnown = !fields.id || lists.some(({ id }) => id === fields.id);
  const note = type && SHORTCUT_TYPE_NOTES[type];
  return (
    <Sheet
      id="shortcut-settings-form"
      title={shortcut ? t("Edit shortcut") : t("Add shortcut")}
      onClose={onClose}
    >
      <form ref={form} onSubmit={handleSubmit}>
        <label>
          <span>{t("Timeline")}</span>
          <select
            name="type"
            required
            disabled={disabled}
            value={type}
            onChange={({ currentTarget }) => setType(readShortcut({ type: currentTarget.value })?.type ?? "")}
          >
            <option value="" />
            {SHORTCUT_TYPES.map((each) => (
              <option key={each} value={each}>
                {t(SHORTCUT_TYPE_TITLES[each])}
              </option>
            ))}
          </select>
        </label>
        {type &&
          SHORTCUT_TYPE_PARAMS[type]?.map((field) =>
            field.type === "list" ? (
              <label key="list">
                <span>{t("List")}</span>
                <select
                  key={String(isLoading)}
                  name="id"
                  disabled={disabled || isLoading}
                  defaultValue={fields.id ?? ""}
                >
                  <option value="" />
                  {!isListKnown && (
                    <option value={fields.id} selected>
                      {fields.id}
                    </option>
                  )}
                  {lists.map(({ id, title }) => (
                    <option key={id} value={id} selected={id === fields.id}>
                      {title}
                    </option>
                  ))}
                </select>
              </label>
            ) : (
              <Field
                key={`${type} ${field.name}`}
                field={field}
                value={fields[field.name] ?? ""}
                disabled={disabled}
              />
            ),
          )}
        {type === "hashtag" && tags.length > 0 && (
          <datalist id={TAGS_ID}>
            {tags.map((tag) => (
              <option key={tag} value={tag} />
            ))}
          </datalist>
        )}
        {note && (
          <p class="insignificant">
            <Icon icon="info" /> {t(note)}
          </p>
        )}
        <p class="shortcuts-buttons">
          <button type="submit" class="btn primary" disabled={disabled || isLoading}>
            {shortcut ? t("Save") : t("Add")}
          </button>
          {shortcut && (
            <button type="button" class="btn danger" disabled={disabled} onClick={remove}>
              {t("Remove")}
            </button>
          )}
        </p>
      </form>
    </Sheet>
  );
}
