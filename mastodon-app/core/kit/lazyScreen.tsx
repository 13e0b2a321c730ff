import type { ComponentChildren, ComponentType } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { askUntilBack } from "../util/leftPage.ts";
import { reloadForCode } from "../util/missingCode.ts";
import { CodeLoader } from "./CodeLoader.tsx";
import { FailedScreen } from "./FailedScreen.tsx";

/**
 * A component whose module is fetched when it is first shown. When that fails the reader can try again. Some browsers
 * remember a module that could not be fetched; only a reload brings it then.
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  drawWaiting: () => ComponentChildren = () => <CodeLoader />,
  drawFailed: (props: Props, onRetry: () => void) => ComponentChildren = (_, onRetry) => (
    <FailedScreen onRetry={onRetry} />
  ),
) {
  let loaded: ComponentType<Props> | undefined;

  return function LazyScreen(props: Props) {
    const [state, setState] = useState<"loading" | "default" | "error">(loaded ? "default" : "loading");
    const hasFailed = useRef(false);

    useEffect(() => {
      if (state !== "loading") return;
      let isWanted = true;
      askUntilBack(load).then(
        (component) => {
          loaded = component;
          if (isWanted) setState("default");
        },
        (error: unknown) => {
          console.error("[main]", error);
          if (!isWanted) return;
          if (hasFailed.current) void reloadForCode();
          hasFailed.current = true;
          setState("error");
        },
      );
      return () => {
        isWanted = false;
      };
    }, [state]);

    if (state === "default" && loaded) {
      const Loaded = loaded;
      return <Loaded {...props} />;
    }
    if (state === "loading") return <>{drawWaiting()}</>;
    return <>{drawFailed(props, () => setState("loading"))}</>;
  };
}
