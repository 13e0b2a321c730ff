import "@justinribeiro/lite-youtube";

declare module "preact" {
  namespace JSX {
    interface IntrinsicElements {
      "lite-youtube": HTMLAttributes<HTMLElement> & {
        videoid: string;
        videotitle?: string;
        nocookie?: boolean;
        autopause?: boolean;
        disablenoscript?: boolean;
      };
    }
  }
}

/** A film that begins when it is pressed and pauses once it has left the view. */
export const YouTubePlayer = ({ id, title }: { id: string; title: string }) => (
  <lite-youtube videoid={id} videotitle={title} nocookie autopause disablenoscript />
);
