/*
 * Draws two cards, one with pictures and a carousel, the other with drawings, a QR code and the
 * signer's status. The hill is a data URL, so it needs no network. It has to be percent-encoded,
 * because a bare "#" in its colours would begin the fragment of the URL and cut the picture off
 * there.
 */
import {
  Carousel,
  CarouselContent,
  CarouselItem,
  CarouselNext,
  CarouselPrevious,
} from "../../ui/controls/Carousel.tsx";
import { GoogleIcon } from "../../ui/drawings/GoogleIcon.tsx";
import { Logo } from "../../ui/drawings/Logo.tsx";
import { LogoWordmark } from "../../ui/drawings/LogoWordmark.tsx";
import { BlurhashImage } from "../../ui/images/hashPictures.tsx";
import { Image } from "../../ui/images/Image.tsx";
import { QrCode } from "../../ui/QrCode.tsx";
import { SignerApprovalStatusRow } from "../account/SignerApprovalStatus.tsx";
import { Row, Sample } from "./Sample.tsx";

/**
 * The same numbers stand in the hill's own width and height, so change them together. The broken
 * picture gets this size too, though it has no pixels to take one from.
 */
const SIZE = { width: 320, height: 200 };

/** A picture that is there at once, of a hill in front of the sun. */
const HILL = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200"><path fill="#f7c98f" d="M0 0h320v200H0z"/><circle cx="230" cy="80" r="34" fill="#fff0cf"/><path fill="#46346c" d="m0 200 120-90 90 90z"/><path fill="#2a1f45" d="m100 200 110-60 110 60z"/></svg>`,
)}`;

/**
 * The second picture can't be decoded, since its data is the word "broken" and no PNG, so it shows
 * what Image does after a failure. The slide names serve as keys and must differ.
 */
export function ImageSamples() {
  return (
    <Sample title="Pictures">
      <div className="kit-pictures">
        <Image image={{ url: HILL, dim: SIZE }} alt="A hill in front of the sun" />
        <Image
          image={{ url: "data:image/png,broken", dim: SIZE }}
          alt=""
          classNames={{ wrapper: "kit-picture" }}
        />
        <BlurhashImage blurHash="LEHV6nWB2yk8pyo0adR*.7kCMdnj" className="kit-hash" />
      </div>
      <Carousel aria-label="Pictures one by one">
        <CarouselContent>
          {["First", "Second", "Third"].map((name) => (
            <CarouselItem key={name}>
              <div className="kit-slide">{name}</div>
            </CarouselItem>
          ))}
        </CarouselContent>
        <CarouselPrevious />
        <CarouselNext />
      </Carousel>
    </Sample>
  );
}

export function DrawingSamples() {
  return (
    <Sample title="Drawings">
      <Row>
        <Logo className="kit-logo" />
        <LogoWordmark className="kit-wordmark" />
        <GoogleIcon className="kit-google" />
      </Row>
      <QrCode value="nostr:npub1farr0000000000000000000000000000000000000000000000000000" />
      <SignerApprovalStatusRow className="signer-box" />
    </Sample>
  );
}
