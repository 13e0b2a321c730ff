// As a part of a line of text, the frame of a test leaves a few pixels below it. Clicks that need a second try scroll
// the page around it by them, and what stands at the frame's very top is then out of sight for the rest of the file.
(window.frameElement as HTMLIFrameElement).style.display = "block";
