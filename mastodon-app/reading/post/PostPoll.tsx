import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { getStatus, updateStatus } from "../../core/state/statuses.ts";
import { wait } from "../../core/util/wait.ts";
import { holdChange } from "./holdChange.ts";
import { Poll } from "./Poll.tsx";
import type { PostBodyProps } from "./PostBody.tsx";

export interface PostPollProps extends PostBodyProps {
  poll: mastodon.v1.Poll;
}

/** For a poll of another server, servers ask that one first. */
const LONGEST_CHECK_MS = 4000;

const hasSameChoices = (a: mastodon.v1.Poll, b: mastodon.v1.Poll) =>
  a.multiple === b.multiple &&
  a.options.length === b.options.length &&
  a.options.every(({ title }, place) => title === b.options[place]?.title);

function createRequests({ post, instance, keepStored, poll: shown }: PostPollProps) {
  const polls = clientApi({ instance }).masto.v1.polls.$select(shown.id);
  const keep = (poll: mastodon.v1.Poll) => {
    keepStored();
    updateStatus(post.id, instance, { poll });
  };
  const keepVote = (poll: mastodon.v1.Poll) => {
    keep(poll);
    holdChange(post.id, instance, "poll", () => {
      const stored = getStatus(post.id, instance)?.poll;
      // An edit that changes the choices takes all votes back.
      if (stored?.voted === false && hasSameChoices(stored, poll)) updateStatus(post.id, instance, { poll });
    });
  };
  return {
    async refresh() {
      keep(await polls.fetch());
    },
    async votePoll(choices: number[]) {
      // A vote names places only, and its writer may have put other words there since.
      const asked = polls.fetch().catch(() => undefined);
      const newest = await Promise.race([asked, wait(LONGEST_CHECK_MS)]);
      if (newest && !hasSameChoices(newest, shown)) {
        keep(newest);
        showToastNotice(t("The choices of this poll have changed. Choose again."));
        return;
      }
      try {
        keepVote(await polls.votes.create({ choices }));
      } catch (error) {
        // The vote may have been counted although its answer was lost.
        const poll = await polls.fetch().catch(() => undefined);
        if (!poll?.voted) {
          if (poll) keep(poll);
          throw error;
        }
        keepVote(poll);
      }
    },
  };
}

/** The poll of a post; votes go to the server that the post was read from. */
export const PostPoll = (props: PostPollProps) => (
  <Poll
    // What was chosen among other choices means nothing here.
    key={props.poll.options.map(({ title }) => title).join("\n")}
    poll={props.poll}
    lang={props.language.language}
    readOnly={props.readOnly || !props.facts.canInteract}
    {...createRequests(props)}
  />
);
