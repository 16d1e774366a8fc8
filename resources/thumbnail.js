// Paints the first slide into a PNG picture of at most that many pixels: FILE PICTURE SIZE
const [file, picture, size] = arguments;
const deck = Application.Presentations.Open(file, "", "", -1, 0, 0);
const page = deck.PageSetup;
const scale = size / Math.max(page.SlideWidth, page.SlideHeight);
const Title = 1; // A template often has no slide yet: its first one will look so.
const slide = deck.Slides.Count ? deck.Slides.Item(1) : deck.Slides.Add(1, Title);
slide.Export(picture, "PNG", Math.round(page.SlideWidth * scale), Math.round(page.SlideHeight * scale));
