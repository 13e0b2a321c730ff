import { useTruncated } from "../../core/kit/view/useTruncated.ts";
import { showDescription } from "../media/AltBadge.tsx";
import { Media } from "../media/Media.tsx";
import { type Attachment, isLongDescription } from "../media/mediaKind.ts";
import type { PostBodyProps } from "./PostBody.tsx";
import { statusRoute } from "./statusRoute.ts";

const MAX_IN_GRID = 4;

/** Descriptions under several pictures, each once, with the numbers of those that it belongs to. */
export function collectCaptions(media: readonly Attachment[]): { text: string; numbers: number[] }[] {
  const captions = new Map<string, number[]>();
  for (const [index, { description }] of media.entries()) {
    if (!description?.trim() || isLongDescription(description)) continue;
    captions.set(description, [...(captions.get(description) ?? []), index + 1]);
  }
  return [...captions].map(([text, numbers]) => ({ text, numbers }));
}

export function PostMedia(props: PostBodyProps) {
  const { post, instance, size, withinContext, onMediaClick, language } = props;
  const ref = useTruncated<HTMLDivElement>();
  const { mediaAttachments, content, id } = post;
  const isLarge = size === "l";
  const lang = language.language;
  const count = mediaAttachments.length;
  // What is only looked at may have no page of its own, or lie over one that must stay.
  const isFixed = props.previewMode && props.readOnly && !onMediaClick;
  const getProps = (media: Attachment, index: number) => ({
    media,
    lang,
    to: isFixed
      ? undefined
      : `${statusRoute(id, instance)}?${withinContext ? "media" : "media-only"}=${index + 1}`,
    onClick: onMediaClick && ((event: MouseEvent) => onMediaClick(event, index, media, post)),
  });

  if (count > 1 && (isLarge || (withinContext && size === "m"))) {
    return (
      <div class="media-large-container">
        {mediaAttachments.map((media, index) => (
          <div key={media.id} class="media-container media-eq1">
            <Media
              {...getProps(media, index)}
              autoAnimate
              showCaption
              allowLongerCaption={!content || isLarge}
            />
          </div>
        ))}
      </div>
    );
  }

  const shown = isLarge ? mediaAttachments : mediaAttachments.slice(0, MAX_IN_GRID);
  const captions = count > 1 ? collectCaptions(shown) : [];
  const grid = (
    <div
      ref={ref}
      class={`media-container media-eq${count}${count > 2 ? " media-gt2" : ""}${count > MAX_IN_GRID ? " media-gt4" : ""}`}
      style={count > shown.length ? { "--more": `"+${count - shown.length}"` } : undefined}
    >
      {shown.map((media, index) => (
        <Media
          key={media.id}
          {...getProps(media, index)}
          autoAnimate={isLarge}
          showCaption={count === 1}
          allowLongerCaption={count === 1 && !content}
          altIndex={captions.length > 0 && media.description ? index + 1 : undefined}
        />
      ))}
    </div>
  );
  if (captions.length === 0) return grid;
  return (
    <figure class="media-figure-multiple">
      {grid}
      <figcaption class="media-caption" lang={lang ?? undefined} dir="auto">
        {captions.map(({ text, numbers }) => (
          <button
            key={text}
            type="button"
            class="clickable"
            title={text}
            data-caption-index={numbers.join(" ")}
            onClick={(event) => showDescription(event, text, lang)}
          >
            <sup>{numbers.join(" ")}</sup> {text}
          </button>
        ))}
      </figcaption>
    </figure>
  );
}
