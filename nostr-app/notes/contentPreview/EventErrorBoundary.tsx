import { Component, type ReactNode } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";

interface EventErrorBoundaryProps {
  event: { id: string; kind: number } | undefined;
  children: ReactNode;
}

/** An event that can't be drawn costs its own place and nothing else. */
export function EventErrorBoundary(props: EventErrorBoundaryProps) {
  return <Boundary key={props.event?.id} {...props} />;
}

class Boundary extends Component<EventErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    const { event, children } = this.props;
    return this.state.hasFailed ? <UnsupportedKind kind={event?.kind} /> : children;
  }
}

function UnsupportedKind({ kind }: { kind: number | undefined }) {
  const t = useMessages();
  return <span className="event-failure">{t("Cannot handle event of kind k", { k: kind })}</span>;
}
