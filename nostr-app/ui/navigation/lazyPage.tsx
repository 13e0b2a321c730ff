import { type ComponentType, Suspense, use, useEffect, useEffectEvent, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { listenOnline } from "../../services/util/online.ts";
import { runAfterFirstNotes } from "../../services/util/runAfterFirstNotes.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { Button } from "../controls/Button.tsx";
import { Skeleton } from "../Skeleton.tsx";
import "./lazyPage.css";

/** A line can be half dead: then the browser waits for code that never comes, and the reader with it. */
const CODE_TIME_LIMIT_MS = 30_000;

interface PageCode<Props> {
  /** What was prepared is drawn at once. */
  get: () => ComponentType<Props> | undefined;
  /** Settles to nothing when the code could not be fetched, or not in time. */
  load: () => Promise<ComponentType<Props> | undefined>;
  /** What is still on its way, or has come, however late. */
  getArrival: () => Promise<unknown> | undefined;
  forget: () => void;
  /** For code that comes before anybody needs it. */
  prepare: () => Promise<void>;
}

function createPageCode<Props>(fetchPage: () => Promise<ComponentType<Props>>): PageCode<Props> {
  let code: Promise<ComponentType<Props> | undefined> | undefined;
  let prepared: ComponentType<Props> | undefined;
  let arrival: Promise<unknown> | undefined;

  function fetchInTime(): Promise<ComponentType<Props>> {
    const fetching = fetchCode(fetchPage);
    arrival = fetching;
    fetching.catch(() => {
      arrival = undefined;
    });
    return withTimeLimit(fetching, CODE_TIME_LIMIT_MS);
  }
  return {
    // A component that has waited for the code must go on asking for it in the same way.
    get: () => (code ? undefined : prepared),
    load() {
      code ??= fetchInTime().catch((error: unknown) => {
        console.error("Failed to load a page:", error);
        return undefined;
      });
      return code;
    },
    getArrival: () => arrival,
    forget() {
      code = undefined;
      arrival = undefined;
    },
    async prepare() {
      prepared = await askUntilAnswered(() => fetchCode(fetchPage));
    },
  };
}

interface LazyPageProps<Props> {
  code: PageCode<Props>;
  props: Props;
  Meanwhile?: ComponentType<Props> | undefined;
}

function LazyPage<Props extends object>({ code, props, Meanwhile }: LazyPageProps<Props>) {
  const [attempt, setAttempt] = useState(0);
  const Page = code.get() ?? use(code.load());
  if (Page) return <Page {...props} />;

  /** Whether the code has come. */
  async function loadAnew() {
    code.forget();
    const isThere = (await code.load()) !== undefined;
    setAttempt(attempt + 1);
    return isThere;
  }
  return (
    <>
      {Meanwhile && <Meanwhile {...props} />}
      <PageFailure
        onRetry={async () => !code.getArrival() && loadAnew()}
        arrival={code.getArrival()}
        onArrival={loadAnew}
      />
    </>
  );
}

interface PageFailureProps {
  onRetry: () => Promise<boolean>;
  /** The code may come after all, or has done so since its time was up. */
  arrival: Promise<unknown> | undefined;
  onArrival: () => Promise<unknown>;
}

function PageFailure({ onRetry, arrival, onArrival }: PageFailureProps) {
  const t = useMessages();
  const retry = useEffectEvent(onRetry);
  const takeIn = useEffectEvent(onArrival);
  useEffect(() => listenOnline(() => void retry()), []);
  useEffect(() => {
    arrival?.then(
      () => takeIn(),
      () => {},
    );
  }, [arrival]);

  async function handleRetry() {
    // Some browsers remember a module that could not be fetched, and go on waiting for one that does not come; only a
    // reload brings it then.
    if (!(await onRetry()) && navigator.onLine) location.reload();
  }
  return (
    <div className="page-failure" role="alert">
      <p>{t("Try again later or check your connection")}</p>
      <Button variant="secondary" onClick={handleRetry}>
        {t("Retry")}
      </Button>
    </div>
  );
}

/**
 * A component whose code comes when it is first drawn. Draw it inside a `Suspense`. Where that shows something to work
 * with, `Meanwhile` is the same for as long as the code fails to come.
 */
export const lazyPage = <Props extends object>(
  fetchPage: () => Promise<ComponentType<Props>>,
  Meanwhile?: ComponentType<Props>,
): ComponentType<Props> => preparablePage(fetchPage, Meanwhile).Page;

/** The same for what can be foreseen: with its code fetched by `prepare` it is drawn at once. */
export function preparablePage<Props extends object>(
  fetchPage: () => Promise<ComponentType<Props>>,
  Meanwhile?: ComponentType<Props>,
): { Page: ComponentType<Props>; prepare: () => Promise<void> } {
  const code = createPageCode(fetchPage);
  return {
    Page: (props) => <LazyPage code={code} props={props} Meanwhile={Meanwhile} />,
    prepare: code.prepare,
  };
}

/**
 * The same for what a panel shows when it opens. Its code comes by itself after the first notes, so that hardly anybody
 * has to wait for it.
 */
export function lazyContent<Props extends object>(
  fetchContent: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const code = createPageCode(fetchContent);
  runAfterFirstNotes(code.prepare);
  return (props) => (
    <Suspense fallback={<Skeleton className="pending-content" />}>
      <LazyPage code={code} props={props} />
    </Suspense>
  );
}
