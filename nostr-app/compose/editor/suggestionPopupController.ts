/**
 * Between the editor's window and the list of suggestions that floats over it. The list sets the flag while it shows
 * and closes itself on "closeSuggestionPopup"; the window asks here first when Escape is pressed.
 */
class SuggestionPopupController extends EventTarget {
  isSuggestionPopupOpen = false;

  closeSuggestionPopup(): void {
    if (!this.isSuggestionPopupOpen) return;
    this.isSuggestionPopupOpen = false;
    this.dispatchEvent(new Event("closeSuggestionPopup"));
  }
}

export const suggestionPopupController = new SuggestionPopupController();
