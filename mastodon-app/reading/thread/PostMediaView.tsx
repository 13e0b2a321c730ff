import { useEffect, useRef } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { navigate, useSearchParams } from "../../core/kit/links/router.tsx";
import { getSheet } from "../../core/start/sheets.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus, statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { WIDE } from "../media/growFromPreview.ts";
import { toViewTransitionName } from "../media/mediaKind.ts";

const LONGEST_STEP_MS = 400;

interface Closing {
  index: number;
  carousel: HTMLElement | null;
}

interface MediaView {
  isShown: boolean;
  /** Unknown until the server has answered */
  post: StoredStatus | undefined;
  instance: string;
  /** From 0 */
  index: number;
  close: (closing?: Closing) => void;
}

const readPosition = (text: string | null): number => (/^[1-9]\d*$/.test(text ?? "") ? Number(text) : 0);

/** The preview on the page that belongs to the picture; the one in the open thread when there are several. */
function findPreview(name: string): HTMLElement | undefined {
  const found = [...document.querySelectorAll<HTMLElement>(`[data-view-transition-name="${name}"]`)].filter(
    (element) => {
      const { top, bottom, width } = element.getBoundingClientRect();
      return width > 0 && bottom > 0 && top < innerHeight;
    },
  );
  return found.length === 1 ? found[0] : found.find((element) => element.closest(".status-deck"));
}

/** The history takes its time to go back; the picture must be gone before the page behind it is drawn. */
function waitUntilGone(element: HTMLElement | null): Promise<void> {
  return new Promise((resolve) => {
    if (!element?.isConnected) return resolve();
    const end = () => {
      if (element.isConnected && timer) return;
      observer.disconnect();
      clearTimeout(timer);
      resolve();
    };
    const observer = new MutationObserver(end);
    let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(() => {
      timer = undefined;
      end();
    }, LONGEST_STEP_MS);
    observer.observe(document.body, { childList: true, subtree: true });
  });
}

/** Lets the large picture shrink back to its place on the page. */
function shrinkInto(
  preview: HTMLElement,
  name: string,
  carousel: HTMLElement | null,
  close: () => void,
): void {
  const transition = document.startViewTransition(async () => {
    preview.style.viewTransitionName = name;
    for (const large of carousel?.querySelectorAll<HTMLElement>("img, video") ?? []) {
      large.style.viewTransitionName = "";
    }
    close();
    await waitUntilGone(carousel);
  });
  transition.ready
    .then(() => (preview.dataset.viewTransitioned = name))
    .catch(() => {})
    // Two elements of one name would keep the next picture from moving.
    .finally(() => (preview.style.viewTransitionName = ""));
}

/** Which picture of which post the address names. */
export function useMediaView(id: string, instance: string, closeLink: string): MediaView {
  const [search, setSearch] = useSearchParams();
  const isMediaOnly = search.has("media-only");
  const wanted = readPosition(search.get("media-only") ?? search.get("media"));
  const otherID = search.get("mediaStatusID");
  const post = useEntry(states.statuses, statusKey(otherID || id, instance));
  // A picture that the page itself was opened with has nothing of this page before it.
  const hadMedia = useRef(wanted > 0);
  // The history takes its time: whoever presses again meanwhile must not go back twice, out of the page below.
  const isLeaving = useRef(false);
  useEffect(() => {
    isLeaving.current = false;
  }, [search]);
  const isAwaited = wanted > 0 && !post && !otherID;
  const count = post?.mediaAttachments?.length ?? 0;

  useEffect(() => {
    if (!isAwaited) return;
    let isWanted = true;
    clientApi({ instance })
      .masto.v1.statuses.$select(id)
      .fetch()
      .then(
        (found) => saveStatus(found, instance),
        () => {
          if (!isWanted) return;
          alert(t("Unable to load post."));
          navigate(closeLink);
        },
      );
    return () => {
      isWanted = false;
    };
  }, [isAwaited]);

  function leave() {
    const isWide = matchMedia(WIDE).matches;
    const wasOpenedBehind = Boolean(states.prevLocation) && (isMediaOnly || !isWide);
    if (!hadMedia.current || wasOpenedBehind) history.back();
    else if (isMediaOnly) navigate(closeLink, { replace: true });
    else {
      for (const name of ["media", "media-only", "mediaStatusID"]) search.delete(name);
      setSearch(search, { replace: true });
    }
    hadMedia.current = false;
  }

  return {
    isShown: isAwaited || (wanted > 0 && count > 0),
    post,
    instance,
    index: Math.min(wanted, count || 1) - 1,
    close(closing) {
      if (isLeaving.current) return;
      isLeaving.current = true;
      const media = closing && post?.mediaAttachments[closing.index];
      const isAtOnce = matchMedia(WIDE).matches && !isMediaOnly;
      const name = media && toViewTransitionName(media.id || media.blurhash || media.url || "");
      const preview = name && !isAtOnce && "startViewTransition" in document ? findPreview(name) : undefined;
      if (preview && name) shrinkInto(preview, name, closing?.carousel ?? null, leave);
      else leave();
    },
  };
}

/** The pictures of a post over its thread, on wide screens beside it */
export function PostMediaView({ post, instance, index, close }: MediaView) {
  const MediaModal = getSheet("MediaModal");
  if (!post || !MediaModal) {
    return (
      <div class="media-modal media-loading">
        <Loader abrupt isAnswer />
      </div>
    );
  }
  return (
    <MediaModal
      mediaAttachments={[...post.mediaAttachments]}
      index={index}
      instance={instance}
      statusID={post.id}
      lang={post.language}
      onClose={close}
    />
  );
}
