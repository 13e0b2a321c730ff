import { useEffect, useRef, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { applyTextSize, DEFAULT_TEXT_SIZE } from "../start/appearance.ts";
import { store } from "../storage/store.ts";

export const TEXT_SIZES = [14, 15, 16, 17, 18, 19, 20];
const [SMALLEST = 14] = TEXT_SIZES;
const LARGEST = TEXT_SIZES.at(-1) ?? 20;
const SETTLE_MS = 1000;

function settle(size: number): void {
  document.documentElement.style.setProperty("--text-size", `${size}px`);
  applyTextSize(size);
  if (size === DEFAULT_TEXT_SIZE) store.local.del("textSize");
  else store.local.set("textSize", String(size));
}

/** The size of all texts. The page follows when the choice has settled, or when the control goes away. */
export function TextSizeControl({ currentTextSize }: { currentTextSize: number | string }) {
  const [size, setSize] = useState(() => Number.parseInt(String(currentTextSize), 10) || DEFAULT_TEXT_SIZE);
  const [settled, setSettled] = useState(size);
  const unsettled = useRef<number | null>(null);
  unsettled.current = size === settled ? null : size;

  useEffect(() => {
    if (size === settled) return;
    const timer = setTimeout(() => {
      settle(size);
      setSettled(size);
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [size, settled]);
  useEffect(
    () => () => {
      if (unsettled.current !== null) settle(unsettled.current);
    },
    [],
  );

  const step = (change: number) => setSize((now) => Math.min(LARGEST, Math.max(SMALLEST, now + change)));
  const buttonClass = size === DEFAULT_TEXT_SIZE ? "btn plain default-size" : "btn plain";
  return (
    <div class={size === settled ? "text-size-control" : "text-size-control loading"}>
      <button
        type="button"
        class={buttonClass}
        style={{ fontSize: `${SMALLEST}px` }}
        disabled={size <= SMALLEST}
        aria-label={`${t("Text size")} −`}
        onClick={() => step(-1)}
      >
        A
      </button>
      <input
        type="range"
        min={SMALLEST}
        max={LARGEST}
        step={1}
        value={size}
        list="sizes"
        aria-label={t("Text size")}
        onInput={({ currentTarget }) => setSize(currentTarget.valueAsNumber)}
      />
      <button
        type="button"
        class={buttonClass}
        style={{ fontSize: `${LARGEST}px` }}
        disabled={size >= LARGEST}
        aria-label={`${t("Text size")} +`}
        onClick={() => step(1)}
      >
        A
      </button>
      <datalist id="sizes">
        {TEXT_SIZES.map((each) => (
          <option key={each} value={each} />
        ))}
      </datalist>
    </div>
  );
}
