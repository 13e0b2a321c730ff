import { Star } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type FormEvent, useId, useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { guardAccount } from "../../../providers/guardAccount.ts";
import { useIsRunning } from "../../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { useUnsavedForm } from "../../../providers/hooks/useUnsavedForm.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { createRelayReviewDraftEvent } from "../../../services/events/actionDrafts.ts";
import { isObject } from "../../../services/settings/formats.ts";
import { clientService } from "../../../services/singletons.ts";
import { runOnce } from "../../../services/util/singleRuns.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Textarea } from "../../../ui/controls/TextFields.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import "./RelayReviewEditor.css";

interface RelayReviewEditorProps {
  relayUrl: string;
  onPublished: (review: NostrEvent) => void;
}

const NO_REVIEW = { text: "", stars: 0 };

function readReview(kept: unknown): typeof NO_REVIEW | undefined {
  if (!isObject(kept) || typeof kept.text !== "string" || typeof kept.stars !== "number") return undefined;
  return { text: kept.text, stars: kept.stars };
}

/** A text and one to five stars. Both stay until they are published. */
export function RelayReviewEditor({ relayUrl, onPublished }: RelayReviewEditorProps) {
  const t = useMessages();
  const { pubkey, publish, followAccount } = useNostr();
  const name = `review ${relayUrl}`;
  const { form, change, settle } = useUnsavedForm(`${name} ${pubkey}`, readReview, () => NO_REVIEW);
  const { text, stars } = form;
  const isSending = useIsRunning(name);
  const canSubmit = stars > 0 && text.trim() !== "";
  const placeholder = t("Write a review and pick a star rating");

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (!canSubmit) return;
    void runOnce(name, async () => {
      try {
        if (!pubkey) throw new Error(t("You need to login first"));
        const checkAccount = guardAccount(followAccount);
        const review = await clientService.changeOwnEvent({
          pubkey,
          kind: AdditionalKind.RELAY_REVIEW,
          d: relayUrl,
          replacesAll: true,
          change: () => createRelayReviewDraftEvent(relayUrl, text, stars),
          save(draft) {
            checkAccount();
            return publish(draft);
          },
        });
        settle(NO_REVIEW);
        if (review) onPublished(review);
      } catch (error) {
        showFailure(t("Failed to review"), error);
      }
    });
  }
  return (
    <form className="relay-review-editor" onSubmit={handleSubmit}>
      <Textarea
        value={text}
        rows={4}
        dir="auto"
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={({ target }) => change((review) => ({ ...review, text: target.value }))}
      />
      <div className="relay-review-editor-actions">
        <StarChoice
          label={placeholder}
          stars={stars}
          onChange={(chosen) => change((review) => ({ ...review, stars: chosen }))}
        />
        <Button
          type="submit"
          variant={canSubmit ? "default" : "secondary"}
          disabled={!canSubmit || isSending}
          aria-busy={isSending}
        >
          {isSending && <Spinner />}
          {t("Submit")}
        </Button>
      </div>
    </form>
  );
}

interface StarChoiceProps {
  label: string;
  stars: number;
  onChange: (stars: number) => void;
}

function StarChoice({ label, stars, onChange }: StarChoiceProps) {
  const name = useId();
  const [pointedAt, setPointedAt] = useState(0);
  return (
    <div className="star-choice" role="radiogroup" aria-label={label} onPointerLeave={() => setPointedAt(0)}>
      {[1, 2, 3, 4, 5].map((place) => (
        <label key={place} onPointerEnter={() => setPointedAt(place)}>
          <input
            type="radio"
            name={name}
            aria-label={`${place} / 5`}
            checked={place === stars}
            onChange={() => onChange(place)}
          />
          <Star data-full={place <= (pointedAt || stars) || undefined} aria-hidden />
        </label>
      ))}
    </div>
  );
}
