import { type ComponentType, use, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import "./lazyPage.css";

interface PageCode<Props> {
  /** Settles to nothing when the code could not be fetched. */
  load: () => Promise<ComponentType<Props> | undefined>;
  forget: () => void;
}

function createPageCode<Props>(fetchCode: () => Promise<ComponentType<Props>>): PageCode<Props> {
  let code: Promise<ComponentType<Props> | undefined> | undefined;
  return {
    load() {
      code ??= fetchCode().catch((error: unknown) => {
        console.error("Failed to load a page:", error);
        return undefined;
      });
      return code;
    },
    forget() {
      code = undefined;
    },
  };
}

function LazyPage<Props extends object>({ code, props }: { code: PageCode<Props>; props: Props }) {
  const [attempt, setAttempt] = useState(0);
  const t = useMessages();
  const Page = use(code.load());
  if (Page) return <Page {...props} />;

  async function handleRetry() {
    code.forget();
    // Some browsers remember a module that could not be fetched; only a reload brings it then.
    if (!(await code.load()) && navigator.onLine) location.reload();
    else setAttempt(attempt + 1);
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

/** A component whose code comes when it is first drawn. Draw it inside a `Suspense`. */
export function lazyPage<Props extends object>(
  fetchCode: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const code = createPageCode(fetchCode);
  return (props) => <LazyPage code={code} props={props} />;
}
