// Paints the first slide into a PNG picture of at most that many pixels: FILE PICTURE SIZE
const [file, picture, size] = arguments;
const deck = Application.Presentations.Open(file, true, false, false);
const page = deck.PageSetup;
const scale = size / Math.max(page.SlideWidth, page.SlideHeight);
deck.Slides.Item(1).Export(picture, "PNG", Math.round(page.SlideWidth * scale), Math.round(page.SlideHeight * scale));
