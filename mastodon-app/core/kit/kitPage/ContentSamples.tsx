/*
 * Lays out example posts, translations, formulas, dates and numbers to show the shared components
 * in several states. Post markup is enhanced, inserted as HTML and given a click handler for its
 * links, while the translation blocks share one local function that answers without a request.
 * Formulas have a small component of their own, because undoing them needs state.
 */
import { useRef, useState } from "preact/hooks";
import { enhanceContent } from "../../content/enhanceContent.ts";
import { handleContentLinks } from "../../content/handleContentLinks.ts";
import { niceDateTime } from "../dates/niceDateTime.ts";
import { RelativeTime } from "../dates/RelativeTime.tsx";
import { MathBlock } from "../math/MathBlock.tsx";
import { formatBytes, shortenNumber } from "../numbers.ts";
import { TranslationBlock } from "../translation/TranslationBlock.tsx";
import { Sample } from "./Sample.tsx";
import { ARABIC_POST, EMOJIS, HOSTILE_POST, POST } from "./samples.ts";

/**
 * The handler sits on the wrapper because the links arrive as an HTML string and cannot carry
 * handlers of their own; their clicks bubble up to it.
 */
const Content = ({ html }: { html: string }) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: presses on links, which the keyboard makes too
  // biome-ignore lint/a11y/noStaticElementInteractions: as above
  <div
    class="content"
    onClick={handleContentLinks({ instance: "lantern.example" })}
    dangerouslySetInnerHTML={{ __html: enhanceContent(html, { emojis: EMOJIS }) }}
  />
);

/**
 * Backslashes are doubled for the string literal only. The text itself has single ones, with round
 * brackets marking the inline formula and square brackets the displayed one.
 */
const FORMULA =
  "<p>How long is a coast? \\(L(s) \\propto s^{1-D}\\), and with smaller steps \\[\\lim_{s \\to 0} L(s) = \\infty\\]</p>";

/**
 * Reverting raises the key, say from 0 to 1, so the keyed div is thrown away with any change made
 * directly to its DOM, and the content is built afresh from the same markup. The ref then points
 * at the new div.
 */
function MathSample() {
  const ref = useRef<HTMLDivElement>(null);
  const [drawing, setDrawing] = useState(0);
  return (
    <div>
      <div key={drawing} ref={ref}>
        <Content html={FORMULA} />
      </div>
      <MathBlock content={FORMULA} contentRef={ref} onRevert={() => setDrawing((count) => count + 1)} />
    </div>
  );
}

/**
 * Reports failure as a returned error instead of throwing. Source "fr" takes that path; other
 * sources get the text back in quotation marks, with German as the detected language.
 */
const translateHere = async (text: string, source: string) =>
  source === "fr"
    ? { error: new Error("This one fails") }
    : {
        content: `“${text}”, but in your words`,
        detectedSourceLanguage: "de",
        provider: "parlon" as const,
        pronunciation: "bʌt ɪn jɔː wɜːdz",
      };

export function ContentSamples() {
  // Taken once per render, so the ages below are measured from the same moment.
  const nowMs = Date.now();
  return (
    <>
      <Sample title="Posts">
        <Content html={POST} />
        <Content html={ARABIC_POST} />
        <Content html={HOSTILE_POST} />
      </Sample>
      <Sample title="Translations and formulas">
        <TranslationBlock text="Der Regen am Fenster" sourceLanguage="de" onTranslate={translateHere} />
        <TranslationBlock
          text="Der Tee ist noch warm"
          sourceLanguage="de"
          onTranslate={translateHere}
          forceTranslate
        />
        <TranslationBlock text="Kurz" onTranslate={translateHere} forceTranslate mini />
        <MathSample />
      </Sample>
      <Sample title="Dates and numbers">
        <dl class="kit-facts">
          {[20, 600, 7200, 200_000, 40_000_000].map((ageSeconds) => {
            // Ages are in seconds and Date wants milliseconds: 7200 becomes 7,200,000, two hours
            // ago. The largest, 40,000,000, lies about 463 days back.
            const date = new Date(nowMs - ageSeconds * 1000);
            return (
              <div key={ageSeconds}>
                <dt>
                  <RelativeTime datetime={date} format="micro" />
                </dt>
                <dd>
                  <RelativeTime datetime={date} />, {niceDateTime(date)}
                </dd>
              </div>
            );
          })}
          <div>
            <dt>{shortenNumber(1_250_000)}</dt>
            <dd>{formatBytes(2_500_000)}</dd>
          </div>
        </dl>
      </Sample>
    </>
  );
}
