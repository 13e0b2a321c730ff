import { type PointerEvent, useState } from "react";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { Question } from "../../ui/overlays/Question.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { shortenQuestion } from "./shortenQuestion.ts";
import "./FollowButton.css";

/** Follows somebody, or ends that after a question. */
export function FollowButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { pubkey: ownPubkey, checkLogin } = useNostr();
  const { followingSet, follow, unfollow } = useFollowList();
  const runName = `follow ${ownPubkey} ${pubkey}`;
  const isUpdating = useIsRunning(runName);
  const [isHovered, setIsHovered] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  if (!ownPubkey || pubkey === ownPubkey) return null;

  const isFollowed = followingSet.has(pubkey);
  const isLeaving = isFollowed && isHovered;

  function update(change: (pubkey: string) => Promise<void>) {
    setIsHovered(false);
    void checkLogin(() => runOnce(runName, () => change(pubkey)));
  }
  /** The pointer that has just pressed "Follow", and rests there, doesn't ask to unfollow. */
  function handlePointerMove({ pointerType, movementX, movementY }: PointerEvent) {
    if (pointerType === "mouse" && (movementX !== 0 || movementY !== 0)) setIsHovered(true);
  }
  function handleClick() {
    if (isFollowed) setIsAsking(true);
    else if (!mayBeForeign()) update(follow);
  }
  function getLabel() {
    if (isUpdating) return <Spinner />;
    if (!isFollowed) return t("Follow");
    return isLeaving ? t("Unfollow") : t("buttonFollowing");
  }

  const question = t("Are you sure you want to unfollow this user?");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses, also those in the dialog, from the card around it
    <span className="follow-button" onClick={(event) => event.stopPropagation()}>
      <Button
        variant={isFollowed ? (isLeaving ? "destructive" : "secondary") : "default"}
        disabled={isUpdating}
        aria-busy={isUpdating}
        onPointerMove={handlePointerMove}
        onPointerLeave={() => setIsHovered(false)}
        onClick={handleClick}
      >
        {getLabel()}
      </Button>
      <Question
        isOpen={isAsking}
        setOpen={setIsAsking}
        title={shortenQuestion(question, t("Unfollow"))}
        text={question}
        yes={t("Unfollow")}
        onYes={() => update(unfollow)}
      />
    </span>
  );
}
