import type { ComponentChildren } from "preact";
import { getInterfaceLanguage } from "../core/i18n/catalogRuntime.ts";
import { RichText } from "../core/i18n/RichText.tsx";
import { t } from "../core/i18n/t.ts";
import { getRelativeTimeFormat } from "../core/kit/dates/relativeText.ts";
import { readHandle } from "../core/kit/people/handle.ts";
import { StatusView } from "../reading/post/StatusView.tsx";
import type { Status } from "./form/fields.ts";

const MONTH_MS = 30 * 86_400_000;

interface PreviewProps {
  post: Status;
  legend: ComponentChildren;
  isOpen?: boolean;
}

const Preview = ({ post, legend, isOpen }: PreviewProps) => (
  <details class="compose-preview" open={isOpen}>
    <summary>{legend}</summary>
    <StatusView status={post} size="s" previewMode />
  </details>
);

/** The post that is answered. An old one says how old it is: its author may wonder. */
export function ReplyPreview({ post }: { post: Status }) {
  const { user, domain } = readHandle(post.account.acct || post.account.username);
  const months = Math.floor((Date.now() - Date.parse(post.createdAt)) / MONTH_MS);
  const name = user + domain;
  const legend =
    months >= 1 ? (
      <RichText
        text="Replying to @{0}’s post (<0>{1}</0>)"
        values={[name, getRelativeTimeFormat(getInterfaceLanguage()).format(-months, "month")]}
        components={[<strong key="0" />]}
      />
    ) : (
      t("Replying to @{0}’s post", [name])
    );
  return <Preview post={post} legend={legend} isOpen />;
}

export const EditPreview = ({ post }: { post: Status }) => (
  <Preview post={post} legend={t("Editing source post")} />
);
