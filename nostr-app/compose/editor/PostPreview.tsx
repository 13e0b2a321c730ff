import { useMemo, useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { Content } from "../../notes/content/Content.tsx";
import { Timestamp } from "../../notes/inline/Timestamp.tsx";
import { extractEmojiTags } from "../../services/events/contentTags.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";

interface PostPreviewProps {
  /** As the editor has it. */
  content: string;
  /** Nobody's name shows without it. */
  pubkey?: string | undefined;
}

/** The post as others will see it. */
export function PostPreview({ content: text, pubkey = "" }: PostPreviewProps) {
  const [createdAt] = useState(() => Math.floor(Date.now() / 1000));
  const event = useMemo(() => {
    const { content, emojiTags } = extractEmojiTags(text);
    return createFakeEvent({ content, tags: emojiTags, pubkey, created_at: createdAt });
  }, [text, pubkey, createdAt]);
  return (
    <div className="post-preview">
      {pubkey && (
        <div className="post-preview-head">
          <SimpleUserAvatar userId={pubkey} size="medium" />
          <SimpleUsername userId={pubkey} className="post-preview-name" />
          <Timestamp timestamp={createdAt} className="post-preview-time" />
        </div>
      )}
      <Content event={event} mustLoadMedia />
    </div>
  );
}
