import { useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { localStorageService } from "../../services/singletons.ts";
import { Slider } from "../../ui/controls/Slider.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Label } from "../../ui/controls/TextFields.tsx";
import "./PostOptions.css";

const MAX_POW = 28;

interface PostOptionsProps {
  /** The post is on its way: nothing can be changed. */
  posting: boolean;
  show: boolean;
  addClientTag: boolean;
  setAddClientTag: (isOn: boolean) => void;
  isNsfw: boolean;
  setIsNsfw: (isOn: boolean) => void;
  minPow: number;
  setMinPow: (bits: number) => void;
}

/** What few posts need. The choice about the client's name is kept for later posts. */
export function PostOptions(props: PostOptionsProps) {
  const { posting, show, addClientTag, setAddClientTag, isNsfw, setIsNsfw, minPow, setMinPow } = props;
  const t = useMessages();
  const id = useId();
  const [isPowKept, setIsPowKept] = useState(() => localStorageService.getDefaultMinPow() !== null);
  if (!show) return null;

  function handleClientTag(isOn: boolean) {
    setAddClientTag(isOn);
    localStorageService.setAddClientTag(isOn);
  }
  function handlePow(bits: number) {
    setMinPow(bits);
    if (isPowKept) localStorageService.setDefaultMinPow(bits);
  }
  function handleKeepPow(isKept: boolean) {
    setIsPowKept(isKept);
    localStorageService.setDefaultMinPow(isKept ? minPow : null);
  }
  return (
    <section className="post-options" aria-label={t("Post settings")}>
      <div>
        <div className="composer-setting">
          <Label htmlFor={`${id}-client`}>{t("Add client tag")}</Label>
          <Switch
            id={`${id}-client`}
            checked={addClientTag}
            disabled={posting}
            onCheckedChange={handleClientTag}
          />
        </div>
        <p className="post-options-hint">{t("Show others this was sent via Corvane")}</p>
      </div>
      <div className="composer-setting">
        <Label htmlFor={`${id}-nsfw`}>{t("NSFW")}</Label>
        <Switch id={`${id}-nsfw`} checked={isNsfw} disabled={posting} onCheckedChange={setIsNsfw} />
      </div>
      <div className="post-options-pow">
        <Label id={`${id}-pow`}>{t("Proof of Work (difficulty {{minPow}})", { minPow })}</Label>
        <Slider
          aria-labelledby={`${id}-pow`}
          value={[minPow]}
          min={0}
          max={MAX_POW}
          step={1}
          disabled={posting}
          onValueChange={([bits = 0]) => handlePow(bits)}
        />
      </div>
      <div className="composer-setting">
        <Label htmlFor={`${id}-keep`}>{t("Remember this difficulty")}</Label>
        <Switch id={`${id}-keep`} checked={isPowKept} disabled={posting} onCheckedChange={handleKeepPow} />
      </div>
    </section>
  );
}
