import { toNoteList } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import "./inlineLink.css";

/** Leads to the notes with this hashtag, which begins with its sign. */
export function HashtagLink({ hashtag }: { hashtag: string }) {
  return (
    <SecondaryPageLink
      to={toNoteList({ hashtag: hashtag.replace(/^[#＃]/, "") })}
      className="inline-link"
      dir="auto"
      onClick={(event) => event.stopPropagation()}
    >
      {hashtag}
    </SecondaryPageLink>
  );
}
