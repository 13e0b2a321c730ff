import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { hasTranslator } from "../../content/translation/parlonTranslate.ts";
import { translateInTurn, translateNow } from "../../content/translation/translate.ts";
import type { Translate } from "../../content/translation/translation.ts";
import { languageName } from "../../i18n/languageName.ts";
import { t } from "../../i18n/t.ts";
import { getTranslationTargetLanguage } from "../../state/getTranslationTargetLanguage.ts";
import { states } from "../../state/states.ts";
import { Icon } from "../icons/Icon.tsx";
import { isRTL } from "../isRTL.ts";
import { Loader } from "../Loader.tsx";
import { LazyShazam } from "../view/LazyShazam.tsx";
import { SourceLanguageSelect } from "./SourceLanguageSelect.tsx";
import "./TranslationBlock.css";

export interface TranslationBlockProps {
  text?: string;
  /** The language that the text is said to be in */
  sourceLanguage?: string | null;
  /** That language was guessed. */
  autoDetected?: boolean;
  /** Translates without a press. */
  forceTranslate?: boolean;
  /** Only the translation, once it is there */
  mini?: boolean;
  /** In place of the client's own ways to translate */
  onTranslate?: Translate;
}

interface Translated {
  status: "default" | "loading" | "error";
  content?: string;
  /** Code of the language that was found in the text */
  detected?: string;
  pronunciation?: string;
}

interface KnownProps extends TranslationBlockProps {
  text: string;
  target: string;
}

/** The translation of the text above it. Nothing where the site has no translation proxy. */
export function TranslationBlock({ text = "", ...props }: TranslationBlockProps) {
  const { contentTranslationTargetLanguage } = useSnapshot(states.settings);
  if (!hasTranslator()) return null;
  const target = contentTranslationTargetLanguage || getTranslationTargetLanguage();
  // An edited text starts anew.
  return <KnownTextBlock key={`${target} ${text}`} {...props} text={text} target={target} />;
}

/** Translates a text and remembers the newest answer; nothing comes after the component has gone. */
function useTranslation({ text, target, mini, onTranslate, forceTranslate }: KnownProps) {
  const [source, setSource] = useState("auto");
  const [translated, setTranslated] = useState<Translated>({ status: "default" });
  const owner = useRef<AbortController>(null);
  const translateText = onTranslate ?? (mini ? translateInTurn : translateNow);

  useEffect(() => () => owner.current?.abort(), []);

  async function translate(from = source) {
    owner.current?.abort();
    const controller = new AbortController();
    owner.current = controller;
    const { signal } = controller;
    setTranslated((now) => ({ ...now, status: "loading" }));
    const answer = await translateText(text, from, target, signal).catch((error: unknown) => ({ error }));
    if (signal.aborted) return;
    if ("error" in answer || !answer.content) {
      console.error("Translation:", "error" in answer ? answer.error : "empty");
      setTranslated((now) => ({ ...now, status: "error" }));
      return;
    }
    const { content, detectedSourceLanguage, pronunciation, provider } = answer;
    setTranslated((now) => ({
      status: "default",
      content,
      detected: detectedSourceLanguage ?? now.detected,
      pronunciation: provider === "parlon" ? pronunciation : undefined,
    }));
  }

  // Asked for once, when it is wanted.
  useEffect(() => {
    if (forceTranslate) translate();
  }, [forceTranslate]);

  function translateFrom(from: string) {
    setSource(from);
    translate(from);
  }

  const isDifferent = Boolean(translated.content) && translated.content?.trim() !== text.trim();
  return { ...translated, source, isDifferent, translate, translateFrom };
}

function KnownTextBlock(props: KnownProps) {
  const translation = useTranslation(props);
  return props.mini ? (
    <MiniTranslation {...translation} target={props.target} />
  ) : (
    <FullTranslation {...translation} {...props} />
  );
}

type TranslationState = ReturnType<typeof useTranslation>;

function MiniTranslation({
  content,
  detected,
  pronunciation,
  isDifferent,
  target,
}: TranslationState & { target: string }) {
  const sourceLangText = detected && languageName(detected);
  if (!isDifferent || !sourceLangText || sourceLangText === languageName(target)) return null;
  return (
    <LazyShazam>
      <div class="status-translation-block-mini">
        <Icon icon="translate" alt={t("Auto-translated from {sourceLangText}", { sourceLangText })} />
        <output lang={target} dir="auto" title={pronunciation}>
          {content}
        </output>
      </div>
    </LazyShazam>
  );
}

function getLabel(
  { status, detected }: Translated,
  sourceLanguage?: string | null,
  autoDetected?: boolean,
): string {
  if (status === "loading") return t("Translating…");
  const sourceLangText = !detected && sourceLanguage && languageName(sourceLanguage);
  if (!sourceLangText) return t("Translate");
  return autoDetected
    ? t("Translate from {sourceLangText} (auto-detected)", { sourceLangText })
    : t("Translate from {sourceLangText}", { sourceLangText });
}

function FullTranslation(props: TranslationState & KnownProps) {
  const { status, content, detected, pronunciation, isDifferent, source, translate, translateFrom, target } =
    props;
  const details = useRef<HTMLDetailsElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const isLoading = status === "loading";

  useEffect(() => {
    if (isDifferent) setIsOpen(true);
  }, [isDifferent, content]);

  useEffect(() => {
    if (isOpen && content) details.current?.scrollIntoView({ behavior: "smooth", block: "nearest" });
  }, [isOpen, content]);

  function handlePress() {
    // After a failure the same button tries again.
    setIsOpen(!isOpen || status === "error");
    if (!isLoading && (!content || status === "error")) translate();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps presses from the post around
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div class="status-translation-block" onClick={(event) => event.preventDefault()}>
      <details ref={details} open={isOpen}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is pressed by keys too */}
        <summary class={`btn plain small ${isLoading ? "loading-mask" : ""}`} onClick={handlePress}>
          <Icon icon="translate" /> <span>{getLabel(props, props.sourceLanguage, props.autoDetected)}</span>
        </summary>
        {isOpen && (
          <div class="translated-block">
            <div class="translation-info insignificant">
              <SourceLanguageSelect
                value={source}
                detected={detected}
                disabled={isLoading}
                onChange={translateFrom}
              />
              <span>
                {isRTL() ? "←" : "→"} {languageName(target)}
              </span>
              <Loader abrupt hidden={!isLoading} />
            </div>
            {status === "error" ? (
              <p>{t("Failed to translate")}</p>
            ) : (
              content && (
                <>
                  <output class="translated-content" lang={target} dir="auto">
                    {content}
                  </output>
                  {pronunciation && <Pronunciation text={pronunciation} />}
                </>
              )
            )}
          </div>
        )}
      </details>
    </div>
  );
}

function Pronunciation({ text }: { text: string }) {
  const [isWhole, setIsWhole] = useState(false);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: cut only for the eye
    <output
      class={`translated-pronunciation-content ${isWhole ? "expand" : ""}`}
      tabIndex={-1}
      onClick={() => setIsWhole(!isWhole)}
    >
      {text}
    </output>
  );
}
