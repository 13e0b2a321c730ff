/*
 * Draws a direct message that carries a file, and picks by the file's type tag and the user's
 * media setting between an inline picture or player, a button that asks first, and a tile that
 * saves the file. Two pieces of state drive it: the address of the opened file, which starts from
 * the shared cache, and how far the opening has come. An effect opens media that may show, while
 * the tile opens on a press; both go through the same callback, which writes both states. As long
 * as an address is held it counts as shown, which keeps the cache from revoking it under the
 * picture or player.
 */
import { CircleAlert, File as FileIcon } from "lucide-react";
import { type Ref, type SyntheticEvent, useCallback, useEffect, useState } from "react";
import { notifyMediaInteraction } from "../../notes/media/mediaInteraction.ts";
import { ImageGallery } from "../../notes/media/pictures/ImageGallery.tsx";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { saveAs } from "../../services/util/downloadTextFile.ts";
import { listenOnline } from "../../services/util/online.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { ClickToLoadMediaButton } from "./ClickToLoadMediaButton.tsx";
import {
  decryptedFileUrlCache,
  getDecryptedFileUrl,
  keepShownFile,
  LargeFileError,
} from "./decryptedFiles.ts";
import { getFileEnding } from "./getFileEnding.ts";
import "./FileTile.css";

export interface RevealProps {
  /** Media load although the user wants none loaded, or they are large. */
  mediaRevealed: boolean;
  onRevealMedia: () => void;
}

interface EncryptedFileMessageProps extends RevealProps {
  message: DmMessage;
  isOwn: boolean;
  isHighlighted?: boolean;
  containerRef?: Ref<HTMLDivElement> | undefined;
}

/** Keeps a press on the player's own buttons from what lies around it. */
const playerEvents = Object.fromEntries(
  ["onPointerDown", "onTouchStart", "onClick"].map((name) => [
    name,
    (event: SyntheticEvent) => {
      notifyMediaInteraction();
      event.stopPropagation();
    },
  ]),
);

/**
 * "idle" covers a file that was not asked for as well as one that is open; whether there is an
 * address tells the two apart. "large" comes from an attempt with the size limit on.
 */
type FileState = "idle" | "decrypting" | "failed" | "large";

/** A file that only the two can open: it is fetched, opened and shown, or offered to be saved. */
export function EncryptedFileMessage(props: EncryptedFileMessageProps) {
  const { message, isOwn, isHighlighted = false, containerRef, mediaRevealed, onRevealMedia } = props;
  const { autoLoadMedia } = useContentPolicy();
  const type = (getFirstTagValue(message.decryptedRumor, "file-type") ?? "").toLowerCase();
  // "image/png" gives "image". "application/pdf" gives undefined, so such a file never loads by
  // itself and gets the download tile.
  const kind = /^(image|video|audio)\//.exec(type)?.[1];
  const mayShow = kind !== undefined && (autoLoadMedia || mediaRevealed);
  const [url, setUrl] = useState(() => decryptedFileUrlCache.get(message.id));
  const [state, setState] = useState<FileState>(() => (mayShow && !url ? "decrypting" : "idle"));
  /** Browsers know few kinds of pictures, films and sounds; other programs know them all. */
  const [isKnown, setIsKnown] = useState(true);

  const open = useCallback(
    async (isWanted: boolean) => {
      setState("decrypting");
      try {
        // With isWanted false the download stops beyond 50 MiB with a LargeFileError; with true
        // there is no limit.
        const opened = await getDecryptedFileUrl(message, isWanted);
        setUrl(opened);
        setState("idle");
        return opened;
      } catch (error) {
        if (error instanceof LargeFileError) {
          setState("large");
          return undefined;
        }
        console.error("Failed to decrypt file:", error);
        setState("failed");
        return undefined;
      }
    },
    [message],
  );

  useEffect(() => {
    // The state is not among the dependencies, so a failure doesn't start the next attempt at
    // once. When the user reveals media after "large", mediaRevealed changes, and the effect runs
    // again without the limit.
    if (mayShow && !url) void open(mediaRevealed);
  }, [mayShow, mediaRevealed, url, open]);

  // The returned function is the cleanup: it lowers the count for this address, and the last one
  // to go revokes an address that the cache has dropped meanwhile.
  useEffect(() => (url ? keepShownFile(url) : undefined), [url]);

  // What failed for want of a network comes once there is one.
  useEffect(() => {
    if (!mayShow || state !== "failed") return;
    return listenOnline(() => void open(mediaRevealed));
  }, [mayShow, state, mediaRevealed, open]);

  /** The large view of a picture lies elsewhere on the page. */
  function handleError({ target, currentTarget }: SyntheticEvent) {
    // React hands events of a portal to its React ancestors, so the target can lie outside this
    // element in the page. Only an error of what is drawn in here turns the message into a
    // download tile.
    if (target instanceof Node && currentTarget.contains(target)) setIsKnown(false);
  }

  function renderFile() {
    // This comes before the questions of setting and size, because the tile loads nothing until it
    // is pressed. A press is an explicit wish, hence open(true).
    if (!kind || !isKnown)
      return <DownloadTile type={type} isOwn={isOwn} state={state} open={() => open(true)} />;
    // Once media are revealed the button gives way at once, even before the effect has moved the
    // state on from "large".
    const isLarge = state === "large" && !mediaRevealed;
    if (!mayShow || isLarge) {
      const placeholder = kind === "image" ? "image" : "media";
      return <ClickToLoadMediaButton kind={placeholder} isOwn={isOwn} onClick={onRevealMedia} />;
    }
    if (!url) return <FileBox isSquare={kind === "image"} isOwn={isOwn} hasFailed={state === "failed"} />;
    if (kind === "image") return <ImageGallery images={[{ url }]} mustLoad />;
    const player = { src: url, controls: true, preload: "metadata", ...playerEvents };
    if (kind === "video") {
      return <video className="file-video" {...player} playsInline />;
    }
    return (
      <div className="file-audio" data-own={isOwn || undefined}>
        <audio {...player} />
      </div>
    );
  }
  // React leaves out an attribute that is undefined. A plain false would be written as
  // data-own="false" and match a selector that asks only whether the attribute exists.
  return (
    <div
      ref={containerRef}
      className="dm-content"
      data-own={isOwn || undefined}
      data-highlighted={isHighlighted || undefined}
      onErrorCapture={handleError}
    >
      {renderFile()}
    </div>
  );
}

function FileBox({ isSquare, isOwn, hasFailed }: { isSquare: boolean; isOwn: boolean; hasFailed: boolean }) {
  const t = useMessages();
  return (
    <div className="file-box" data-square={isSquare || undefined} data-own={isOwn || undefined}>
      {hasFailed ? <CircleAlert aria-hidden /> : <Spinner />}
      {hasFailed && t("Failed to decrypt")}
    </div>
  );
}

interface DownloadTileProps {
  type: string;
  isOwn: boolean;
  state: FileState;
  open: () => Promise<string | undefined>;
}

function DownloadTile({ type, isOwn, state, open }: DownloadTileProps) {
  const t = useMessages();
  const extension = getFileEnding(type);
  const isBusy = state === "decrypting";

  // A failed opening gives undefined, so nothing is saved and the tile shows the failure; another
  // press tries again. "image/png" is saved as "file.png", a type without an ending as "file".
  async function handleClick() {
    const url = await open();
    if (url) saveAs(url, extension ? `file.${extension}` : "file");
  }
  function renderIcon() {
    if (isBusy) return <Spinner />;
    return state === "failed" ? <CircleAlert aria-hidden /> : <FileIcon aria-hidden />;
  }
  const texts = { decrypting: "Decrypting...", failed: "Failed to decrypt" };
  return (
    <button
      type="button"
      className="file-tile"
      data-own={isOwn || undefined}
      disabled={isBusy}
      onClick={handleClick}
    >
      <span>{renderIcon()}</span>
      <span>
        <b>{extension ? extension.toUpperCase() : t("File")}</b>
        <small>{t(state === "decrypting" || state === "failed" ? texts[state] : "Tap to download")}</small>
      </span>
    </button>
  );
}
