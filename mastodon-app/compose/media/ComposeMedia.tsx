/*
 * Lists the attachments of a form, each with its description and a way to remove it, above one
 * checkbox that marks them all as sensitive. It keeps no state: useForm supplies the values, and
 * edits go back through changeAttachment or form.change, found by uid. Removal filters form.state
 * at the time of the click, not the list as drawn, so files added since are kept.
 */
import { t } from "../../core/i18n/t.ts";
import { type ComposeForm, useForm } from "../form/ComposeForm.ts";
import { changeAttachment } from "../send/uploadMedia.ts";
import { MediaAttachment } from "./MediaAttachment.tsx";
import { getMediaLimits } from "./mediaTypes.ts";

/** The files of the post. */
export function ComposeMedia({ form }: { form: ComposeForm }) {
  // The box is ticked when either sensitive or sensitiveMedia is set, so unticking has to clear
  // both.
  const { mediaAttachments, sensitive, sensitiveMedia, spoilerText, language, loadState } = useForm(form);
  if (mediaAttachments.length === 0) return null;
  const { supportedMimeTypes, descriptionLimit } = getMediaLimits();
  const isLoading = loadState === "loading";
  return (
    <div class="media-attachments">
      {mediaAttachments.map((attachment) => (
        <MediaAttachment
          key={attachment.uid}
          attachment={attachment}
          disabled={isLoading}
          lang={language}
          supportedMimeTypes={supportedMimeTypes}
          descriptionLimit={descriptionLimit}
          onDescriptionChange={(description) => changeAttachment(form, attachment.uid, { description })}
          onRemove={() =>
            form.change({
              mediaAttachments: form.state.mediaAttachments.filter(({ uid }) => uid !== attachment.uid),
            })
          }
        />
      ))}
      <label>
        <input
          type="checkbox"
          name="sensitiveMedia"
          checked={sensitive || sensitiveMedia}
          // A warning covers them in any case.
          disabled={isLoading || Boolean(sensitive && spoilerText)}
          onChange={({ currentTarget: { checked } }) =>
            form.change(checked ? { sensitiveMedia: true } : { sensitiveMedia: false, sensitive: false })
          }
        />{" "}
        {t("Mark media as sensitive")}
      </label>
    </div>
  );
}
