/*
 * Shows the sheet in which the user edits their pictures, name, bio and custom fields. The profile
 * comes from one of two APIs in a single shape, and whether it has descriptions later decides
 * which API saves it. The form leaves the texts to the inputs, reads them with FormData on saving
 * and sends what getProfileChanges makes of them. Removing a picture is sent at once, apart from
 * saving, so the outer component remembers it and reports success even when the sheet is then
 * cancelled. Texts kept from an ended page help decide which rows the form starts with.
 */
import type { mastodon } from "masto";
import { useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { getAPIVersions, getCurrentInstanceConfiguration } from "../../core/api/instance.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import { t } from "../../core/i18n/t.ts";
import { getRoom } from "../../core/kit/graphemeInput.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { readKeptTexts, readSeenTexts, useKeptTexts } from "../../core/kit/sheets/useKeptTexts.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { EmptyState } from "../lists/EmptyState.tsx";
import { useLoaded } from "../lists/useLoaded.ts";
import { isPresent } from "./banner.ts";
import { ProfileFieldRow } from "./ProfileFieldRow.tsx";
import { ProfilePictureField } from "./ProfilePictureField.tsx";
import { getProfileChanges, type Profile, readFields } from "./profileChanges.ts";
import "../../core/kit/graphemeInput.css";
import "../../core/kit/sheets/sheetForm.css";
import "./people.css";

/**
 * The account is there only after a save through updateCredentials. After the profile API or the
 * mere removal of a picture, the caller learns of the success without getting new data.
 */
export type ProfileResult = { state: "success"; account?: mastodon.v1.AccountCredentials };

export interface EditProfileSheetProps {
  onClose: (result?: ProfileResult) => void;
}

const PROFILE_API = 9;

/** Reads the profile where the server has it as a thing of its own, else from the account. */
async function loadProfile(): Promise<Profile> {
  const { v1 } = clientApi().masto;
  // Gives null for each picture that isPresent turns down, so the rest of the code can simply test
  // whether there is a value.
  const getPicture = (url: string | null) => (isPresent(url) ? url : null);
  // A server that names no version counts as 0 and is read through the account. From 9 on the
  // profile is tried first, and if that fails the account is read after all.
  if (Number(getAPIVersions().mastodon ?? 0) >= PROFILE_API) {
    try {
      const { displayName, note, fields, ...pictures } = await v1.profile.fetch();
      // Descriptions are set here even when both are empty. Their presence is what marks a profile
      // read through this API, and the form and confirmDescriptions go by it.
      return {
        displayName,
        note,
        fields,
        avatar: getPicture(pictures.avatar),
        header: getPicture(pictures.header),
        descriptions: {
          avatar: pictures.avatarDescription ?? "",
          header: pictures.headerDescription ?? "",
        },
      };
    } catch {
      // The account itself holds the rest.
    }
  }
  const { displayName, avatar, header, source } = await v1.accounts.verifyCredentials();
  // Some servers send null or nothing for what is empty.
  return {
    displayName: displayName ?? "",
    avatar: getPicture(avatar),
    header: getPicture(header),
    note: source.note ?? "",
    fields: source.fields ?? [],
  };
}

/** Changes what the user's profile says. */
export function EditProfileSheet({ onClose }: EditProfileSheetProps) {
  // Stays null until something has loaded. The form is drawn only with a profile, because it takes
  // its rows and default texts from the first one it gets.
  const { value: profile, state, reload } = useLoaded<Profile | null>(loadProfile, null);
  // A picture is gone at once, also when nothing else is saved.
  const hasRemoved = useRef(false);
  // A given result wins. Without one, a picture removed earlier turns a plain closing into a
  // success, so the caller knows that something has changed.
  const close = (result?: ProfileResult) =>
    onClose(result ?? (hasRemoved.current ? { state: "success" } : undefined));
  return (
    <ModalSheet onClose={() => close()}>
      {profile ? (
        <ProfileForm profile={profile} onRemove={() => (hasRemoved.current = true)} onClose={close} />
      ) : (
        <Sheet id="edit-profile-container" title={t("Edit profile")} onClose={() => close()}>
          <EmptyState state={state} reload={reload} emptyText="" errorText={t("Unable to load account.")} />
        </Sheet>
      )}
    </ModalSheet>
  );
}

/** What the server allows, as far as it says. */
function getLimits() {
  // The loose record allows limits to be read by names that the library's type may not have.
  const accounts: Record<string, number | undefined> = { ...getCurrentInstanceConfiguration().accounts };
  // A limit of 0 counts as not given, just like a missing one: maxNoteLength gives 500 in both
  // cases.
  const read = (name: string, fallback: number) => accounts[name] || fallback;
  return {
    displayName: read("maxDisplayNameLength", 30),
    note: read("maxNoteLength", 500),
    fields: read("maxProfileFields", 4),
    fieldName: read("profileFieldNameLimit", 255),
    fieldValue: read("profileFieldValueLimit", 255),
    avatarDescription: read("maxAvatarDescriptionLength", 150),
    headerDescription: read("maxHeaderDescriptionLength", 150),
  };
}

/** Asks before pictures go without words for those who can't see them. */
function confirmDescriptions(profile: Profile, data: FormData): boolean {
  // Without descriptions in the profile there is nowhere to write them, so nothing is asked.
  if (!profile.descriptions) return true;
  const lacks = (name: "avatar" | "header") => {
    const file = data.get(name);
    // A file input with nothing chosen still puts an empty File into the form data, so the size
    // has to tell whether there is a new picture.
    const isThere = profile[name] || (file instanceof File && file.size > 0);
    return isThere && !String(data.get(`${name}_description`) ?? "").trim();
  };
  // Both are tested first, so that somebody who lacks both descriptions is asked one question
  // instead of two.
  if (lacks("avatar") && lacks("header")) {
    return confirm(t("Profile and header pictures have no descriptions. Continue?"));
  }
  if (lacks("avatar")) return confirm(t("Profile picture has no description. Continue?"));
  return !lacks("header") || confirm(t("Header picture has no description. Continue?"));
}

interface Row {
  /**
   * Stays with the row when it moves or when others are deleted. The inputs hold their own text,
   * so with the index as key the typed words would stay behind in the old place.
   */
  key: number;
  name: string;
  value: string;
}

/**
 * Counts on for as long as the module lives, so no two rows share a key, even across several
 * openings of the sheet.
 */
let rowCount = 0;
const nextLocalKey = () => rowCount++;

/**
 * Reading in startRows and keeping in the form both go by this name; with two different ones the
 * rows and their texts would no longer match.
 */
const KEPT_NAME = "profile";

/**
 * As many as there were when a phone ended the page while they were being changed; their texts come back by themselves. Below
 * them stands what another device has written since.
 */
function startRows({ fields }: Profile): Row[] {
  const keptTexts = Object.entries(readKeptTexts(KEPT_NAME) ?? {});
  // Each row has one input whose name ends this way, so two such entries mean two rows, whatever
  // was typed in them.
  const count = keptTexts.filter(([name]) => name.endsWith("][name]")).length;
  // A field is known if it was among the kept texts or among those the user had seen. The two sets
  // are read one after the other, not merged, since their rows carry the same numbers.
  const known = [keptTexts, Object.entries(readSeenTexts(KEPT_NAME) ?? {})].flatMap(readFields);
  // Name and value must both match. If "Boat" was seen with "x" and the server now has it with
  // "y", it counts as news.
  const isNews = ({ name, value }: Profile["fields"][number]) =>
    !known.some((row) => row.name === name.trim() && row.value === value.trim());
  // May reach past the server's fields: with a count of 2 and one field left, the second is
  // undefined and becomes an empty row below.
  const rows = Array.from({ length: count }, (_, index) => fields[index]);
  // Say two rows were kept and the server now has "Boat" and "Harbour", of which only "Harbour" is
  // news. That gives three rows: two for the kept texts to fill and "Harbour" below them. Without
  // kept rows the server's fields are taken as they are.
  return (count > 0 ? [...rows, ...fields.filter(isNews)] : fields).map((row) => ({
    key: nextLocalKey(),
    name: row?.name ?? "",
    value: row?.value ?? "",
  }));
}

interface ProfileFormProps extends EditProfileSheetProps {
  profile: Profile;
  /** A picture has been removed. */
  onRemove: () => void;
}

function ProfileForm({ profile: loaded, onRemove, onClose }: ProfileFormProps) {
  // This is what changes are compared with, and it moves on when a picture is removed. The loaded
  // profile stays as it was and supplies the default texts.
  const [profile, setProfile] = useState(loaded);
  const [isLoading, setLoading] = useState(false);
  // Passed as a function so that the kept texts are read and keys given out once, not at each
  // drawing.
  const [rows, setRows] = useState<readonly Row[]>(() => startRows(loaded));
  const form = useKeptTexts(KEPT_NAME);
  const limits = getLimits();
  const { v1 } = clientApi().masto;
  const hasProfileApi = profile.descriptions !== undefined;

  async function handleSubmit(event: Event) {
    event.preventDefault();
    if (!form.current) return;
    // Has to be read before setLoading: that disables the inputs, and disabled inputs are left out
    // of form data.
    const data = new FormData(form.current);
    if (!confirmDescriptions(profile, data)) return;
    const changes = getProfileChanges(profile, data);
    setLoading(true);
    try {
      // With nothing changed the sheet closes without a request and without a result.
      if (Object.keys(changes).length === 0) onClose();
      else if (hasProfileApi) {
        await writeForCertain(() => v1.profile.update(changes, { encoding: "multipart-form" }));
        onClose({ state: "success" });
      } else {
        const account = await writeForCertain(() =>
          v1.accounts.updateCredentials(changes, { encoding: "multipart-form" }),
        );
        onClose({ state: "success", account });
      }
    } catch (error) {
      // Closing is never reached on a failure, so the sheet stays open with everything that was
      // typed.
      alert(getReason(error) ?? t("Unable to update profile."));
    } finally {
      setLoading(false);
    }
  }

  async function removePicture(name: "avatar" | "header", failed: string) {
    // Taken before the inputs are disabled, as when saving. A missing form has to become
    // undefined, since FormData doesn't accept null.
    const data = new FormData(form.current ?? undefined);
    setLoading(true);
    try {
      await writeForCertain(() => v1.profile[name].remove());
      const description = name === "avatar" ? { avatarDescription: "" } : { headerDescription: "" };
      // Clears the words of the removed picture too. Nobody waits for this, and a failure is
      // ignored, since the picture itself is gone by then.
      Promise.resolve(v1.profile.update(description, { encoding: "multipart-form" })).catch(() => {});
      // Must come before any closing or later cancelling, so that the outer component already
      // knows of the removal.
      onRemove();
      // Stays undefined where it was undefined, because an object here would make the form save
      // through the profile API.
      const descriptions = profile.descriptions && { ...profile.descriptions, [name]: "" };
      const rest = { ...profile, [name]: null, descriptions };
      // Words for the picture just removed shouldn't count as something still to be saved.
      data.delete(`${name}_description`);
      // What else was typed isn't thrown away with the picture.
      if (Object.keys(getProfileChanges(profile, data)).length === 0) onClose({ state: "success" });
      else setProfile(rest);
    } catch {
      showToastNotice(failed);
    } finally {
      setLoading(false);
    }
  }

  // The focus waits for a timeout because the new row isn't in the page until the state has been
  // drawn; until then the last row is an older one.
  function addRow() {
    setRows([...rows, { key: nextLocalKey(), name: "", value: "" }]);
    // The button may be gone by then, and without a field the letters would be taken for shortcuts.
    setTimeout(() => form.current?.querySelector<HTMLElement>("tbody tr:last-child input")?.focus());
  }

  // With rows A, B and C, move(2, -1) takes out C and puts it back at 1, which gives A, C, B.
  // Moving the first row up would insert at -1, which splice counts from the end; canMoveUp and
  // canMoveDown keep such calls away.
  function move(index: number, by: 1 | -1) {
    const moved = [...rows];
    const [row] = moved.splice(index, 1);
    if (row) moved.splice(index + by, 0, row);
    setRows(moved);
  }

  return (
    <Sheet
      id="edit-profile-container"
      title={
        <>
          {t("Edit profile")} {isLoading && <Loader abrupt />}
        </>
      }
      onClose={() => onClose()}
      isSaving={isLoading}
    >
      <form ref={form} class="sheet-form" onSubmit={handleSubmit}>
        <ProfilePictureField
          name="header"
          label={t("Header picture")}
          current={profile.header}
          description={profile.descriptions?.header}
          descriptionLimit={limits.headerDescription}
          isDisabled={isLoading}
          removeQuestion={t("Remove header picture?")}
          onRemove={() => void removePicture("header", t("Unable to remove header picture."))}
        />
        <ProfilePictureField
          name="avatar"
          label={t("Profile picture")}
          current={profile.avatar}
          description={profile.descriptions?.avatar}
          descriptionLimit={limits.avatarDescription}
          isDisabled={isLoading}
          removeQuestion={t("Remove profile picture?")}
          onRemove={() => void removePicture("avatar", t("Unable to remove profile picture."))}
        />
        <label>
          {t("Name")}
          <grapheme-input>
            <input
              type="text"
              name="display_name"
              defaultValue={loaded.displayName}
              maxLength={getRoom(limits.displayName, loaded.displayName)}
              disabled={isLoading}
              dir="auto"
              enterkeyhint="done"
            />
          </grapheme-input>
        </label>
        <label>
          {t("Bio")}
          <grapheme-input>
            <textarea
              name="note"
              rows={5}
              defaultValue={loaded.note}
              maxLength={getRoom(limits.note, loaded.note)}
              disabled={isLoading}
              dir="auto"
            />
          </grapheme-input>
        </label>
        <fieldset>
          <legend>{t("Custom fields")}</legend>
          {rows.length > 0 && (
            <table class="profile-field-rows">
              <thead>
                <tr>
                  <th>{t("Label")}</th>
                  <th>{t("Content")}</th>
                  <th />
                </tr>
              </thead>
              <tbody>
                {rows.map(({ key, name, value }, index) => (
                  <ProfileFieldRow
                    key={key}
                    defaultName={name}
                    defaultValue={value}
                    disabled={isLoading}
                    index={index}
                    nameMaxLength={limits.fieldName}
                    valueMaxLength={limits.fieldValue}
                    onDelete={() => setRows(rows.filter((row) => row.key !== key))}
                    onMoveUp={() => move(index, -1)}
                    onMoveDown={() => move(index, 1)}
                    canMoveUp={index > 0}
                    canMoveDown={index < rows.length - 1}
                  />
                ))}
              </tbody>
            </table>
          )}
          {rows.length < limits.fields && (
            <button type="button" class="btn plain small" disabled={isLoading} onClick={addRow}>
              {t("Add field")}
            </button>
          )}
        </fieldset>
        <footer>
          <button type="button" class="btn plain" disabled={isLoading} onClick={() => onClose()}>
            {t("Cancel")}
          </button>
          <button type="submit" class="btn primary" disabled={isLoading}>
            {t("Save")}
          </button>
        </footer>
      </form>
    </Sheet>
  );
}
