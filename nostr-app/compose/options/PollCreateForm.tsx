import { ChevronDown, Plus, TriangleAlert, X } from "lucide-react";
import { useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PollCreateData } from "../../services/events/noteDrafts.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import "./PollCreateForm.css";

const MAX_OPTION_LENGTH = 200;
const MIN_OPTIONS = 2;
const EXAMPLE_RELAYS = "wss://relay.example, wss://votes.example";

/** As a date field has it: local time without seconds. */
function formatEnd(endsAt: number | undefined): string {
  if (endsAt === undefined) return "";
  const date = new Date(endsAt * 1000);
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
}

function readEnd(text: string): number | undefined {
  const milliseconds = new Date(text).getTime();
  return Number.isNaN(milliseconds) ? undefined : Math.floor(milliseconds / 60_000) * 60;
}

/** Keyboards of other scripts have commas of their own. */
const SEPARATORS = /[,،，、\s]+/;

const readRelays = (text: string): string[] =>
  text
    .split(SEPARATORS)
    .filter((url) => url.trim() !== "")
    .map(normalizeUrl)
    .filter(isWebsocketUrl);

interface PollCreateFormProps {
  pollCreateData: PollCreateData;
  setPollCreateData: (data: PollCreateData) => void;
  setIsPoll: (isPoll: boolean) => void;
}

/** What people can vote for, and until when. */
export function PollCreateForm({ pollCreateData: poll, setPollCreateData, setIsPoll }: PollCreateFormProps) {
  const t = useMessages();
  const id = useId();
  // While a date is being typed, a field that gets it back in another form forgets what was typed.
  const [endText, setEndText] = useState(() => formatEnd(poll.endsAt));
  const [relaysText, setRelaysText] = useState(() => poll.relays.join(", "));
  const [isAdvanced, setIsAdvanced] = useState(poll.relays.length > 0);
  // Nobody could vote, and what is published can't be changed.
  const hasEnded = poll.endsAt !== undefined && poll.endsAt * 1000 <= Date.now();
  const change = (changes: Partial<PollCreateData>) => setPollCreateData({ ...poll, ...changes });

  function changeEnd(text: string) {
    setEndText(text);
    change({ endsAt: readEnd(text) });
  }
  return (
    <section className="poll-form" aria-label={t("Poll")}>
      <ol className="poll-form-options">
        {poll.options.map((option, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: options are told apart by their place
          <li key={index}>
            <span aria-hidden>{index + 1}.</span>
            <Input
              value={option}
              maxLength={MAX_OPTION_LENGTH}
              placeholder={t("Option {{number}}", { number: index + 1 })}
              aria-label={t("Option {{number}}", { number: index + 1 })}
              dir="auto"
              onChange={({ target }) => change({ options: poll.options.with(index, target.value) })}
            />
            {poll.options.length > MIN_OPTIONS && (
              <Button
                variant="ghost"
                size="icon"
                title={t("Remove")}
                aria-label={t("Remove")}
                onClick={() => change({ options: poll.options.toSpliced(index, 1) })}
              >
                <X aria-hidden />
              </Button>
            )}
          </li>
        ))}
      </ol>
      <Button variant="outline" onClick={() => change({ options: [...poll.options, ""] })}>
        <Plus aria-hidden />
        {t("Add Option")}
      </Button>
      <div className="composer-setting">
        <Label htmlFor={`${id}-multiple`}>{t("Allow multiple choices")}</Label>
        <Switch
          id={`${id}-multiple`}
          checked={poll.isMultipleChoice}
          onCheckedChange={(isMultipleChoice) => change({ isMultipleChoice })}
        />
      </div>
      <div className="composer-setting">
        <Label htmlFor={`${id}-end`}>{t("End date")}</Label>
        <div className="poll-form-end">
          <Input
            id={`${id}-end`}
            type="datetime-local"
            value={endText}
            onChange={({ target }) => changeEnd(target.value)}
          />
          {endText && (
            <Button
              variant="ghost"
              size="icon"
              title={t("Clear end date")}
              aria-label={t("Clear end date")}
              onClick={() => changeEnd("")}
            >
              <X aria-hidden />
            </Button>
          )}
        </div>
      </div>
      {hasEnded && (
        <p className="poll-form-notice" role="status">
          <TriangleAlert aria-hidden />
          {t("Poll has ended")}
        </p>
      )}
      <button
        type="button"
        className="poll-form-more"
        aria-expanded={isAdvanced}
        onClick={() => setIsAdvanced(!isAdvanced)}
      >
        {t("Advanced options")}
        <ChevronDown aria-hidden />
      </button>
      {isAdvanced && (
        <div>
          <Label htmlFor={`${id}-relays`}>{t("Relay URLs (optional, comma-separated)")}</Label>
          <Input
            id={`${id}-relays`}
            value={relaysText}
            placeholder={EXAMPLE_RELAYS}
            dir="ltr"
            onChange={({ target }) => {
              setRelaysText(target.value);
              change({ relays: readRelays(target.value) });
            }}
          />
        </div>
      )}
      <p className="poll-form-notice">
        <TriangleAlert aria-hidden />
        {t("Polls may not display on clients that don’t support them.")}
      </p>
      <Button variant="ghost-destructive" onClick={() => setIsPoll(false)}>
        {t("Remove poll")}
      </Button>
    </section>
  );
}
