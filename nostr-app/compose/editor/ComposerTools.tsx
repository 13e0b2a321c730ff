import { ImageUp, ListTodo, type LucideIcon, Settings2, Smile } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { GifItem } from "../../services/gifs/klipyService.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { isInField } from "../../ui/navigation/pageFocus.ts";
import { ExpressionPickerPopover } from "../emoji/ExpressionPicker.tsx";
import type { UploadOptions } from "../uploads/insertUploads.ts";
import { Uploader } from "../uploads/Uploader.tsx";
import type { PostTextareaHandle } from "./PostTextarea.tsx";
import "./ComposerTools.css";

interface ComposerToolsProps {
  isLocked: boolean;
  getTextarea: () => PostTextareaHandle | null;
  uploads: UploadOptions;
  /** Missing where the post can't be a poll. */
  poll?: { isOn: boolean; toggle: () => void } | undefined;
  options: { isOn: boolean; toggle: () => void };
  /** What stands at the end of the row. */
  children: ReactNode;
}

/** What puts more than letters into a post. */
export function ComposerTools(props: ComposerToolsProps) {
  const { isLocked, getTextarea, uploads, poll, options, children } = props;
  const t = useMessages();

  function handleGif({ url, width, height }: GifItem) {
    if (width && height) {
      mediaUploadService.registerImetaTag(url, ["imeta", `url ${url}`, `dim ${width}x${height}`]);
    }
    getTextarea()?.appendText(url, true);
  }
  return (
    <div className="composer-tools">
      <div className="composer-buttons" inert={isLocked}>
        <Uploader
          accept="image/*,video/*,audio/*"
          getAuthor={uploads.getAuthor}
          onUploadStart={uploads.onUploadStart}
          onProgress={uploads.onUploadProgress}
          onUploadEnd={uploads.onUploadEnd}
          onUploadSuccess={({ url }) => getTextarea()?.appendText(url, true, isInField())}
        >
          <ToolButton Icon={ImageUp} title={t("Upload")} />
        </Uploader>
        <ExpressionPickerPopover
          enableGif
          onEmojiClick={(emoji) => getTextarea()?.insertEmoji(emoji)}
          onGifClick={handleGif}
        >
          <ToolButton Icon={Smile} title={t("Emoji")} />
        </ExpressionPickerPopover>
        {poll && (
          <ToolButton
            Icon={ListTodo}
            title={t("Create Poll")}
            aria-pressed={poll.isOn}
            onClick={poll.toggle}
          />
        )}
        <ToolButton
          Icon={Settings2}
          title={t("Post settings")}
          aria-pressed={options.isOn}
          onClick={options.toggle}
        />
      </div>
      <div className="composer-end">{children}</div>
    </div>
  );
}

interface ToolButtonProps extends ComponentProps<typeof Button> {
  Icon: LucideIcon;
  title: string;
}

const ToolButton = ({ Icon, title, ...props }: ToolButtonProps) => (
  <Button variant="ghost" size="icon" title={title} aria-label={title} {...props}>
    <Icon aria-hidden />
  </Button>
);
