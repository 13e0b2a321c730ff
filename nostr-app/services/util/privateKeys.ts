/** A private key that was pasted into a search field must not leave the device. */
const PRIVATE_KEY = /nsec1[a-z\d]{50,}/i;

export const holdsPrivateKey = (text: string): boolean => PRIVATE_KEY.test(text);
