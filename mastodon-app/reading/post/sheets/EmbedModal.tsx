/*
 * Shows a sheet from which a post can be copied as static HTML, with links to its attachments and
 * custom emoji pictures. The markup is made once by statusToEmbedHtml and then serves the text
 * field, the clipboard and the preview alike, so what is previewed is what gets copied. The post
 * itself is only read; a toast tells how the copying went.
 */
import { useMemo } from "preact/hooks";
import type { EmojiPicture } from "../../../core/content/customEmoji.ts";
import { safeHref } from "../../../core/content/safeHref.ts";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../../core/kit/toasts/showToastNotice.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { getFileAddress, statusToEmbedHtml } from "./statusToEmbedHtml.ts";
import "./sheets.css";

export interface EmbedModalProps {
  post: StoredStatus;
  instance: string;
  onClose?: () => void;
}

/**
 * With an undefined href the attribute is left out, and the text stays readable but can't be
 * followed. Browsers ignore `download` for files of other origins, so such a link opens in a new
 * tab instead, without a handle on this page.
 */
function DownloadLink({ href, children }: { href: string | undefined; children: string }) {
  return (
    <a href={href} download target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}

/**
 * Draws nothing for a missing or empty list, so that no heading stands alone. The shortcode is the
 * key and has to be unique within the list. Where there is a static picture, users who prefer
 * reduced motion see that one, while both addresses are still offered as links.
 */
function EmojiList({ heading, emojis }: { heading: string; emojis: readonly EmojiPicture[] | undefined }) {
  if (!emojis?.length) return null;
  return (
    <>
      <p>{heading}</p>
      <ul>
        {emojis.map(({ shortcode, url, staticUrl }) => (
          <li key={shortcode}>
            <picture>
              {staticUrl && <source srcset={staticUrl} media="(prefers-reduced-motion: reduce)" />}
              <img
                class="shortcode-emoji emoji"
                src={url}
                alt={`:${shortcode}:`}
                width={16}
                height={16}
                loading="lazy"
                decoding="async"
              />
            </picture>{" "}
            <code>:{shortcode}:</code> (<DownloadLink href={safeHref(url)}>URL</DownloadLink>)
            {staticUrl && (
              <>
                {" "}
                (<DownloadLink href={safeHref(staticUrl)}>{t("static URL")}</DownloadLink>)
              </>
            )}
          </li>
        ))}
      </ul>
    </>
  );
}

/** Gives a post as HTML for another page. */
export function EmbedModal({ post, instance, onClose }: EmbedModalProps) {
  // Made anew only when the post object or the instance is another one; a change inside the same
  // object would not show here.
  const html = useMemo(() => statusToEmbedHtml(post, instance), [post, instance]);

  async function copy() {
    try {
      // Outside secure contexts `navigator.clipboard` is undefined, and a browser may refuse to
      // write. Both end in the catch below, since the access itself is within the try.
      await navigator.clipboard.writeText(html);
      showToastNotice(t("HTML code copied"));
    } catch {
      // The sheet stays open, and a click on the text field selects the whole code for copying by
      // hand.
      showToastNotice(t("Unable to copy HTML code"));
    }
  }

  // The preview at the end parses the string as markup within this page, so whatever
  // statusToEmbedHtml lets through takes effect here too. Keep embed.browser.test.ts passing when
  // that function changes. `Boolean` around the attachment count matters because a bare 0 would be
  // drawn as text.
  return (
    <Sheet id="embed-post" title={t("Embed post")} onClose={onClose}>
      <h3>{t("HTML Code")}</h3>
      <textarea
        class="embed-code"
        readOnly
        dir="auto"
        aria-label={t("HTML Code")}
        value={html}
        onClick={({ currentTarget }) => currentTarget.select()}
      />
      <button type="button" class="btn" onClick={() => void copy()}>
        <Icon icon="clipboard" /> <span>{t("Copy")}</span>
      </button>
      {Boolean(post.mediaAttachments?.length) && (
        <>
          <p>{t("Media attachments:")}</p>
          <ol class="links-list">
            {post.mediaAttachments.map((media) => (
              <li key={media.id}>
                <DownloadLink href={getFileAddress(media)}>{media.remoteUrl || media.url || ""}</DownloadLink>
              </li>
            ))}
          </ol>
        </>
      )}
      <EmojiList heading={t("Account Emojis:")} emojis={post.account.emojis} />
      <EmojiList heading={t("Emojis:")} emojis={post.emojis} />
      <small>
        <p>{t("Notes:")}</p>
        <ul>
          <li>
            {t(
              "This is static, unstyled and scriptless. You may need to apply your own styles and edit as needed.",
            )}
          </li>
          <li>{t("Polls are not interactive, becomes a list with vote counts.")}</li>
          <li>{t("Media attachments can be images, videos, audios or any file types.")}</li>
          <li>{t("Post could be edited or deleted later.")}</li>
        </ul>
      </small>
      <h3>{t("Preview")}</h3>
      <output class="embed-preview" dir="auto" dangerouslySetInnerHTML={{ __html: html }} />
      <p>
        <small>{t("Note: This preview is lightly styled.")}</small>
      </p>
    </Sheet>
  );
}
