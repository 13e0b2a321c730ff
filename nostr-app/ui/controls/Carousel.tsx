/*
 * Wraps the Embla engine in a carousel whose parts talk through a context. `Carousel` creates the
 * engine and provides its ref, the orientation, the two steps and whether each is possible;
 * `CarouselContent` attaches the ref, and the buttons use the rest. The engine exists only after
 * the content has been mounted, so until then steps do nothing and both buttons are disabled.
 * Later its events cause the button states to be read again.
 */
import useEmblaCarousel from "embla-carousel-react";
import { ArrowLeft, ArrowRight } from "lucide-react";
import { Direction } from "radix-ui";
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  useCallback,
  useMemo,
  useSyncExternalStore,
} from "react";
import { useProvided } from "../../providers/contexts/useProvided.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../joinClasses.ts";
import { Button } from "./Button.tsx";
import "./Carousel.css";

/**
 * Derived from the hook: parameter 0 is the options and 1 the plugins; of the result, 0 is the ref
 * and 1 the engine, undefined at first.
 */
type EngineParameters = Parameters<typeof useEmblaCarousel>;
type Engine = ReturnType<typeof useEmblaCarousel>;

interface CarouselValue {
  carouselRef: Engine[0];
  orientation: "horizontal" | "vertical";
  scrollPrev: () => void;
  scrollNext: () => void;
  canScrollPrev: boolean;
  canScrollNext: boolean;
}

/**
 * The undefined default lets a part outside a `Carousel` be told from one inside.
 */
const CarouselContext = createContext<CarouselValue | undefined>(undefined);
export const useCarousel = () => useProvided(CarouselContext, "useCarousel must be used within a Carousel");

/** An answer of the engine, drawn anew when another slide was chosen. */
function useEngineState(engine: Engine[1], read: (engine: NonNullable<Engine[1]>) => boolean): boolean {
  // Kept stable per engine, because `useSyncExternalStore` subscribes anew whenever it gets
  // another function.
  const listen = useCallback(
    (onChange: () => void) => {
      // "reInit" counts too: changed slides or options can move the ends without a new selection.
      engine?.on("select", onChange).on("reInit", onChange);
      return () => engine?.off("select", onChange).off("reInit", onChange);
    },
    [engine],
  );
  // The snapshot is a boolean and compared by value, so callers may pass a new `read` in each
  // render without causing a loop.
  return useSyncExternalStore(listen, () => engine !== undefined && read(engine));
}

interface CarouselProps extends ComponentProps<"div"> {
  opts?: EngineParameters[0];
  plugins?: EngineParameters[1];
  orientation?: CarouselValue["orientation"];
}

export function Carousel({
  opts,
  plugins,
  orientation = "horizontal",
  className,
  children,
  ...props
}: CarouselProps) {
  const direction = Direction.useDirection();
  // `axis` and `direction` come after `opts` and win over it, so that the engine agrees with the
  // layout and the arrow keys.
  const [carouselRef, engine] = useEmblaCarousel(
    { ...opts, axis: orientation === "horizontal" ? "x" : "y", direction },
    plugins,
  );
  const canScrollPrev = useEngineState(engine, (ready) => ready.canScrollPrev());
  const canScrollNext = useEngineState(engine, (ready) => ready.canScrollNext());
  // Memoized so that the parts reading the context are drawn again only when one of these values
  // changes.
  const value = useMemo(
    () => ({
      carouselRef,
      orientation,
      scrollPrev: () => engine?.scrollPrev(),
      scrollNext: () => engine?.scrollNext(),
      canScrollPrev,
      canScrollNext,
    }),
    [carouselRef, engine, orientation, canScrollPrev, canScrollNext],
  );

  // Maps the arrow to a step by direction: ArrowLeft in ltr compares true with true and goes back,
  // ArrowLeft in rtl compares true with false and goes on. It listens in the capture phase, so it
  // runs before the key handlers of anything inside the slides.
  function handleKeyDown(event: KeyboardEvent) {
    if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") return;
    // Keeps the browser from also scrolling sideways.
    event.preventDefault();
    if ((event.key === "ArrowLeft") === (direction === "ltr")) value.scrollPrev();
    else value.scrollNext();
  }

  return (
    <CarouselContext value={value}>
      {/* biome-ignore lint/a11y/useSemanticElements: no group of fields */}
      <div
        role="group"
        className={joinClasses("carousel", className)}
        aria-roledescription="carousel"
        onKeyDownCapture={handleKeyDown}
        {...props}
      >
        {children}
      </div>
    </CarouselContext>
  );
}

/**
 * Two elements are needed: the outer one is the view the engine measures, its first child the
 * track the engine moves. The caller's class and props go to the track.
 */
export function CarouselContent({ className, ...props }: ComponentProps<"div">) {
  const { carouselRef, orientation } = useCarousel();
  return (
    <div ref={carouselRef} className="carousel-view">
      <div className={joinClasses("carousel-track", className)} data-orientation={orientation} {...props} />
    </div>
  );
}

/**
 * Reads the orientation from the context, so a slide can't be drawn outside a `Carousel`.
 */
export function CarouselItem({ className, ...props }: ComponentProps<"div">) {
  const { orientation } = useCarousel();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a slide is no group of fields
    <div
      role="group"
      aria-roledescription="slide"
      className={joinClasses("carousel-item", className)}
      data-orientation={orientation}
      {...props}
    />
  );
}

/**
 * The props come last, so a caller's `onClick`, `disabled` or label replaces the one given here.
 */
export function CarouselPrevious({
  variant = "outline",
  size = "icon",
  className,
  ...props
}: ComponentProps<typeof Button>) {
  const t = useMessages();
  const { orientation, scrollPrev, canScrollPrev } = useCarousel();
  return (
    <Button
      variant={variant}
      size={size}
      className={joinClasses("carousel-step", className)}
      data-orientation={orientation}
      data-step="previous"
      disabled={!canScrollPrev}
      onClick={scrollPrev}
      aria-label={t("Previous slide")}
      {...props}
    >
      <ArrowLeft aria-hidden />
    </Button>
  );
}

/**
 * Counterpart of `CarouselPrevious`; `data-step` and `data-orientation` tell the styles where to
 * put it.
 */
export function CarouselNext({
  variant = "outline",
  size = "icon",
  className,
  ...props
}: ComponentProps<typeof Button>) {
  const t = useMessages();
  const { orientation, scrollNext, canScrollNext } = useCarousel();
  return (
    <Button
      variant={variant}
      size={size}
      className={joinClasses("carousel-step", className)}
      data-orientation={orientation}
      data-step="next"
      disabled={!canScrollNext}
      onClick={scrollNext}
      aria-label={t("Next slide")}
      {...props}
    >
      <ArrowRight aria-hidden />
    </Button>
  );
}
