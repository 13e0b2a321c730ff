/*
 * Draws the quick buttons beside a post: reply, like and more. The first two pass their clicks to
 * the actions created from the same props, and the last opens the post's menu, whose state is
 * shared through usePostMenu. Reply is left out where there is no composer.
 */
import { t } from "../../core/i18n/t.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import { type ActedPost, createPostActions } from "./postActions.ts";
import { MANY_PARTICIPANTS } from "./postFacts.ts";
import { usePostMenu } from "./postMenuState.ts";
import { StatusButton } from "./StatusButton.tsx";

/** What is done most with a post, beside it */
export function ActionsBar(props: ActedPost) {
  // The number of participants picks the kind of reply: above MANY_PARTICIPANTS it is
  // "author-first", and up to and including that number "all".
  const { post, facts } = props;
  // openUnder receives the pressed button as the menu's anchor, and isOpen returns as a class on
  // the bar.
  const { isOpen, openUnder } = usePostMenu();
  const actions = createPostActions(props);
  return (
    <div class={`actions-bar${isOpen ? " open" : ""}`}>
      {hasComposer() && (
        <StatusButton
          size="s"
          icon="comment"
          title={t("Reply")}
          alt={t("Reply")}
          onClick={(event) =>
            actions.reply(event, facts.participants > MANY_PARTICIPANTS ? "author-first" : "all")
          }
        />
      )}
      <StatusButton
        size="s"
        icon="heart"
        class="favourite-button"
        title={[t("Like"), t("Unlike")]}
        alt={[t("Like"), t("Liked")]}
        checked={Boolean(post.favourited)}
        count={post.favouritesCount}
        onClick={() => actions.toggle("favourited")}
      />
      <StatusButton
        size="s"
        icon="more"
        title={t("More")}
        alt={t("More")}
        onClick={({ currentTarget }) => openUnder(currentTarget as HTMLElement)}
      />
    </div>
  );
}
