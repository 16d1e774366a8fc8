// Makes the ready-made slides that the program offers beside the layouts of a presentation:
//   ./run --script tools/preset_layouts.js resources
//   ./run --script tools/preset_layouts.js resources/mui/zh_CN    in the language that its texts.txt translates to
// All colours are the theme's, so that a slide takes on the look of the presentation it comes into.
const rectangle = 1, circle = 9, pentagon = 51, chevron = 52;
const accent1 = 5, accent2 = 6, accent3 = 7, accent4 = 8, text1 = 13, background1 = 14, background2 = 16;
const light1 = 2; // for words on accents, which are as strong in dark designs
const colors = [accent1, accent2, accent3, accent4, 9, 10];
const top = zavAnchorTop, middle = zavAnchorMiddle, left = 1, center = 2;

const root = arguments[0] + "/", pictures = root + "presetLayout/";
const translations = {};
if (root.includes("/mui/")) {
    for (const line of readFile(root + "texts.txt").split("\n")) {
        const [text, own, place] = line.split("\t");
        if (own && (place === "PresetLayout" || (!place && !(text.toLowerCase() in translations))))
            translations[text.toLowerCase()] = own;
    }
}
const t = (text, number = "") => (translations[text.toLowerCase()] || text).replace("%1", number);

let slide;

function shape(kind, x, y, width, height, color, brightness = 0) {
    const made = slide.Shapes.AddShape(kind, x, y, width, height);
    made.Fill.ForeColor.ObjectThemeColor = color;
    if (brightness)
        made.Fill.ForeColor.Brightness = brightness;
    made.Line.Visible = 0;
    return made;
}

/// Mixed with the ground of whatever design the slide comes into.
function mixed(transparency, made) {
    made.Fill.Transparency = transparency;
    return made;
}

function write(made, words, size, color, bold, align, anchor) {
    const frame = made.TextFrame, range = frame.TextRange;
    frame.WordWrap = -1;
    frame.AutoSize = 0;
    frame.VerticalAnchor = anchor;
    range.Text = words;
    range.Font.Size = size;
    range.Font.Bold = bold ? -1 : 0;
    range.Font.Color.ObjectThemeColor = color;
    range.ParagraphFormat.Alignment = align;
    return made;
}

function words(x, y, width, height, content, size = 16, options = {}) {
    const { color = text1, bold = false, align = left, anchor = top } = options;
    const made = write(slide.Shapes.AddTextbox(1, x, y, width, height), content, size, color, bold, align, anchor);
    [made.Top, made.Height] = [y, height]; // it had shrunk to one line
    return made;
}

const more = t("Say in a sentence or two what matters here.");
const points = count => ["First point", "Second point", "Third point"].slice(0, count).map(point => t(point)).join("\n");
const heading = { bold: true }, centered = { align: center }, centeredHeading = { align: center, bold: true };

const layouts = {
    Agenda() {
        shape(rectangle, 0, 0, 300, 540, accent1);
        const title = slide.Shapes(1);
        [title.Left, title.Top, title.Width, title.Height] = [30, 200, 240, 140];
        title.TextFrame.TextRange.Text = t("Agenda");
        title.TextFrame.TextRange.Font.Color.ObjectThemeColor = light1;
        title.ZOrder(0);
        for (let i = 0; i < 5; ++i) {
            const y = 60 + 88 * i;
            write(shape(circle, 350, y, 52, 52, colors[i]), String(i + 1), 20, light1, true, center, middle);
            words(420, y - 2, 480, 28, t("Topic %1", i + 1), 20, heading);
            words(420, y + 26, 480, 28, t("What it is about"), 14);
        }
    },
    "Three Columns"() {
        for (let i = 0; i < 3; ++i) {
            const x = 66 + 286 * i;
            shape(rectangle, x, 150, 256, 320, background2, -0.05);
            write(shape(circle, x + 93, 175, 70, 70, colors[i]), "ABC"[i], 28, light1, true, center, middle);
            words(x + 12, 262, 232, 32, t("Heading"), 20, centeredHeading);
            words(x + 12, 300, 232, 150, more, 14, centered);
        }
    },
    "Two Sides"() {
        for (let i = 0; i < 2; ++i) {
            const x = 66 + 424 * i;
            write(shape(rectangle, x, 150, 404, 56, colors[i]), t(i ? "Against" : "For"), 22, light1, true, center, middle);
            shape(rectangle, x, 206, 404, 264, background2, -0.05);
            words(x + 16, 222, 372, 232, points(3), 18);
        }
    },
    Timeline() {
        shape(rectangle, 66, 300, 828, 6, text1, 0.5);
        for (let i = 0; i < 5; ++i) {
            const x = 66 + 166 * i, above = i % 2 === 0;
            shape(circle, x + 69, 289, 28, 28, colors[i]);
            words(x, above ? 190 : 336, 166, 28, String(2026 + i), 20, centeredHeading);
            words(x + 6, above ? 218 : 364, 154, 66, t("What happened or will happen"), 14, centered);
        }
    },
    Steps() {
        for (let i = 0; i < 4; ++i) {
            const x = 60 + 208 * i;
            write(shape(i ? chevron : pentagon, x, 190, 224, 90, colors[i]), t("Step %1", i + 1), 20, light1, true, center, middle);
            words(x + 10, 300, 186, 150, more, 14);
        }
    },
    "Key Figures"() {
        ["85 %", t("1.2 M"), "24/7"].forEach((figure, i) => {
            const x = 66 + 286 * i;
            words(x, 190, 256, 96, figure, 60, { color: colors[i], bold: true, align: center, anchor: middle });
            shape(rectangle, x + 98, 296, 60, 4, colors[i]);
            words(x, 314, 256, 110, t("What the number means"), 18, centered);
        });
    },
    Quote() {
        slide.Shapes(1).Delete();
        shape(rectangle, 0, 0, 960, 540, accent1);
        words(90, 60, 160, 130, "“", 138, { color: light1, bold: true });
        words(130, 170, 700, 190, t("The words that everybody should remember."), 36, { color: light1, anchor: middle });
        shape(rectangle, 138, 384, 80, 4, light1);
        words(130, 398, 700, 40, t("Who said it"), 18, { color: light1 });
    },
    Team() {
        for (let i = 0; i < 4; ++i) {
            const x = 66 + 210 * i;
            write(mixed(0.6, shape(circle, x + 34, 160, 130, 130, colors[i])), t("Picture"), 14, text1, false, center, middle);
            words(x, 306, 198, 30, t("Name"), 20, centeredHeading);
            words(x, 336, 198, 26, t("Role"), 14, centered);
            words(x, 366, 198, 90, t("What this person does"), 14, centered);
        }
    },
    "Four Fields"() {
        ["Strengths", "Weaknesses", "Opportunities", "Threats"].forEach((name, i) => {
            const x = 66 + 418 * (i % 2), y = 140 + 178 * (i >> 1);
            mixed(0.8, shape(rectangle, x, y, 410, 170, colors[i]));
            shape(rectangle, x, y, 8, 170, colors[i]);
            words(x + 20, y + 10, 370, 32, t(name), 20, heading);
            words(x + 20, y + 46, 370, 112, points(2), 16);
        });
    },
    Roadmap() {
        ["First quarter", "Second quarter", "Third quarter", "Fourth quarter"].forEach((name, i) => {
            write(shape(rectangle, 226 + 167 * i, 140, 163, 36, text1, 0.35), t(name), 14, background1, true, center, middle);
        });
        [[0, 2], [1, 2], [2, 2]].forEach(([from, length], i) => {
            const y = 196 + 92 * i;
            shape(rectangle, 66, y + 80, 828, 1, text1, 0.75);
            words(66, y + 14, 150, 44, t("Team %1", i + 1), 18, { bold: true, anchor: middle });
            write(shape(pentagon, 226 + 167 * from, y + 14, 167 * length - 8, 44, colors[i]), t("What the team does"), 14, light1, false, center, middle);
        });
    },
    "Words and Picture"() {
        write(shape(rectangle, 500, 0, 460, 540, background2, -0.1), t("Your picture"), 18, text1, false, center, middle);
        const title = slide.Shapes(1);
        [title.Left, title.Top, title.Width, title.Height] = [66, 60, 390, 120];
        shape(rectangle, 74, 190, 60, 5, accent1);
        words(66, 210, 390, 260, more + "\n" + more, 18);
    },
    "Thank You"() {
        slide.Shapes(1).Delete();
        shape(rectangle, 0, 380, 960, 160, accent1);
        words(66, 150, 828, 100, t("Thank you"), 60, { bold: true, align: center, anchor: middle });
        words(66, 250, 828, 50, t("Questions?"), 28, centered);
        ["Name", "Mail", "Telephone"].forEach((what, i) =>
            words(66 + 286 * i, 436, 256, 40, t(what), 18, { color: light1, align: center, anchor: middle }));
    },
};

Object.keys(layouts).forEach((name, i) => {
    const deck = Application.Presentations.Add(), file = "presetLayout_" + (i + 1);
    slide = deck.Slides.Add(1, vyLayoutTitleOnly);
    slide.Name = t(name);
    layouts[name]();
    deck.SaveAs(root + "templates/Vyn Default Object/Preset Slide Layout/wideLayout/" + file + ".pptx");
    // The pictures show a title where people will write theirs.
    if (slide.Shapes.HasTitle && slide.Shapes.Title.TextFrame.TextRange.Text === "")
        slide.Shapes.Title.TextFrame.TextRange.Text = t(name);
    slide.Export(pictures + "thumbnail/wideLayout/" + file + ".png", "", 240);
    slide.Export(pictures + "preview/wideLayout/" + file + ".png", "", 960);
    deck.Close();
});
print(Object.keys(layouts).length + " slides");
