import { LongFormArticle } from "nostr-tools/kinds";
import { toNoteList } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import "./TopicLinks.css";

/** The topics of an article, each a way to other articles about it. */
export function TopicLinks({ topics }: { topics: string[] }) {
  if (topics.length === 0) return null;
  return (
    <div className="topic-links">
      {topics.map((topic) => (
        <SecondaryPageLink
          key={topic}
          to={toNoteList({ hashtag: topic, kinds: [LongFormArticle] })}
          className="topic-link"
          dir="auto"
          title={topic}
        >
          #{topic}
        </SecondaryPageLink>
      ))}
    </div>
  );
}
