/** For the file choosers of a profile's two pictures. */
export const ACCEPTED_IMAGE_TYPES = "image/*,image/gif,.gif";

/** A profile picture may not be larger; a banner may. */
export const MAX_PROFILE_IMAGE_MB = 10;
export const MAX_PROFILE_IMAGE_BYTES = MAX_PROFILE_IMAGE_MB * 1024 * 1024;
