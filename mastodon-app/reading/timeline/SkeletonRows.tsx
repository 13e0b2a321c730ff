import { LongWait } from "../../core/kit/LongWait.tsx";
import { StatusView } from "../post/StatusView.tsx";

/** Stand where pictures will. */
export const SkeletonPictures = ({ count }: { count: number }) => (
  <>
    {Array.from({ length: count }, (_, index) => (
      <li key={`skeleton ${index}`} class="media-post skeleton" aria-hidden />
    ))}
  </>
);

/** Stand where posts will. */
export const SkeletonRows = ({ count }: { count: number }) => (
  <>
    {Array.from({ length: count }, (_, index) => (
      <li key={`skeleton ${index}`} class="timeline-row">
        <StatusView skeleton />
        {index === 0 && <LongWait />}
      </li>
    ))}
  </>
);
