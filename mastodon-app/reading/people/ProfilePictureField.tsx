/*
 * Lets the user pick a new avatar or header and shows it beside the present one before anything is
 * uploaded. The chosen file stays in the file input, under `name`, for the surrounding form to
 * send; state holds only a temporary address for the preview. Pressing either picture opens both
 * in the media modal through the shared `states`.
 */
import { useEffect, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { getRoom } from "../../core/kit/graphemeInput.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { states } from "../../core/state/states.ts";

const PROFILE_IMAGE_TYPES = ["image/jpeg", "image/png", "image/gif", "image/webp"].join(",");

export interface ProfilePictureFieldProps {
  name: "avatar" | "header";
  label: string;
  /**
   * Null is turned into undefined below, so that `showPictures` can filter out one kind of
   * absence.
   */
  current: string | null;
  /** Absent where the server keeps no descriptions */
  description?: string;
  descriptionLimit: number;
  isDisabled: boolean;
  removeQuestion: string;
  onRemove: () => void;
}

/**
 * Missing pictures are dropped before the index is applied, so the index has to be capped. With no
 * current picture, the chosen one is asked for at index 1 but is the only one left, and min(1, 0)
 * gives 0.
 */
function showPictures(addresses: readonly (string | undefined)[], index: number): void {
  const shown = addresses.filter((url) => url !== undefined);
  states.showMediaModal = {
    mediaAttachments: shown.map((url) => ({ id: url, type: "image", url, previewUrl: url })),
    mediaIndex: Math.min(index, shown.length - 1),
  };
}

/** The picture that an account has, and the one that the user has chosen for it. */
export function ProfilePictureField(props: ProfilePictureFieldProps) {
  // An undefined `description` hides both the description field and the remove button. An empty
  // string doesn't: it means that descriptions are supported but none is written yet.
  const { name, label, description, isDisabled } = props;
  const current = props.current ?? undefined;
  const [chosen, setChosen] = useState<string>();
  // An object URL keeps its file in memory until it is revoked. The cleanup closes over the old
  // address, so it runs for the previous picture when another is chosen, and for the last one on
  // unmount.
  useEffect(() => () => (chosen ? URL.revokeObjectURL(chosen) : undefined), [chosen]);

  return (
    <fieldset class={`profile-picture for-${name}`}>
      <legend>{label}</legend>
      <input
        type="file"
        name={name}
        accept={PROFILE_IMAGE_TYPES}
        aria-label={label}
        disabled={isDisabled}
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0];
          // When the selection is emptied there is no file, `chosen` becomes undefined and the
          // preview disappears.
          setChosen(file && URL.createObjectURL(file));
        }}
      />
      <div class="profile-pictures">
        {current ? (
          <button type="button" onClick={() => showPictures([current, chosen], 0)}>
            <img src={current} alt={label} />
          </button>
        ) : (
          <span class="no-picture" />
        )}
        {chosen && (
          <>
            <Icon icon="arrow-right" />
            <button type="button" onClick={() => showPictures([current, chosen], 1)}>
              <img src={chosen} alt={label} />
            </button>
          </>
        )}
      </div>
      {description !== undefined && (current || chosen) && (
        <label>
          {t("Image description")}
          <grapheme-input>
            <textarea
              name={`${name}_description`}
              rows={2}
              defaultValue={description}
              maxLength={getRoom(props.descriptionLimit, description)}
              disabled={isDisabled}
              dir="auto"
            />
          </grapheme-input>
        </label>
      )}
      {description !== undefined && current && (
        <MenuConfirm menuItemClassName="danger" confirmLabel={props.removeQuestion} onClick={props.onRemove}>
          <button type="button" class="btn plain danger small" disabled={isDisabled}>
            {t("Remove…")}
          </button>
        </MenuConfirm>
      )}
    </fieldset>
  );
}
