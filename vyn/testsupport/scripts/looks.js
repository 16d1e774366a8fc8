// Ready-made designs with slides as people make them, and all styles of tables, charts and diagrams in light and dark
// designs: words can be read on what is behind them. Arguments: a folder, into which sheets to look at are painted, and
// the designs' own when it isn't that of the build.
const folder = arguments[0] + "/", designs = arguments[1] || folder + "../../share/vyn/templates/vyn/Designs/";
const Enough = 4.5, faults = [];

function luminance(rgb) {
    const part = shift => {
        const value = (rgb >> shift & 255) / 255;
        return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
    };
    return 0.2126 * part(0) + 0.7152 * part(8) + 0.0722 * part(16);
}
function contrast(a, b) {
    const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y);
    return (light + 0.05) / (dark + 0.05);
}
const mixed = (above, below, opacity) => [0, 8, 16].reduce((all, shift) =>
    all | Math.round((above >> shift & 255) * opacity + (below >> shift & 255) * (1 - opacity)) << shift, 0);

/// What is seen at a fill in front of some colours; of a gradient the middle, where words stand.
function seen(fill, behind) {
    if (!fill.Visible)
        return behind;
    const isGradient = fill.Type === 3, stops = isGradient ? [...fill.GradientStops] : [];
    const color = isGradient ? mixed(stops[0].Color.RGB, stops[stops.length - 1].Color.RGB, 0.5) : fill.ForeColor.RGB;
    return behind.map(below => mixed(color, below, 1 - (isGradient ? stops[0] : fill).Transparency));
}
const rounded = ratio => Math.round(ratio * 10) / 10;
function expectReadable(text, behind, what) {
    if (!text.Text.trim())
        return;
    const color = text.Font.Color.RGB, worst = Math.min(...behind.map(each => contrast(color, each)));
    const huge = 48; // read also with less
    if (rounded(worst) < (text.Font.Size >= huge ? 3 : Enough))
        faults.push(what + ": " + worst.toFixed(1) + " “" + text.Text.slice(0, 20) + "” " + [color, ...behind].map(each => each.toString(16)).join(" "));
}

// ---- Slides ----

const ground = slide => seen(slide.Background.Fill, [0xFFFFFF]);
/// Shapes that touch or cover each other need a shade or a line between them.
function expectApart(items, behind, what) {
    const boxes = items.filter(item => item.Fill.Visible && item.Fill.Transparency < 1);
    boxes.forEach((above, i) => {
        const meets = boxes.slice(0, i).filter(other => above.Left <= other.Left + other.Width && other.Left <= above.Left + above.Width
            && above.Top <= other.Top + other.Height && other.Top <= above.Top + above.Height);
        for (const other of meets) {
            const below = seen(other.Fill, behind), own = seen(above.Fill, below);
            const edge = above.Line.Visible && above.Line.Transparency < 1 ? [above.Line.ForeColor.RGB] : [];
            if (![own[0], ...edge].some(color => contrast(color, below[0]) > 1.2)) {
                faults.push(what + ": shapes merge");
                return;
            }
        }
    });
}
const isLine = shape => shape.Height < 5;
/// Lines of a design run between its placeholders, not through words.
function expectNoneStruck(deck, name) {
    for (const layout of deck.SlideMaster.CustomLayouts) {
        const lines = [...(layout.DisplayMasterShapes ? deck.SlideMaster.Shapes : []), ...layout.Shapes].filter(shape => shape.Type !== 14 && isLine(shape));
        for (const place of layout.Shapes) {
            const margin = 7;
            if (place.Type === 14 && lines.some(line => line.Top > place.Top + margin && line.Top < place.Top + place.Height - margin))
                faults.push(name + ", " + layout.Name + ": a line runs through " + place.Name);
        }
    }
}
/// The ground, and the ornaments and lower shapes that touch a box.
function below(slide, box) {
    let colors = ground(slide);
    for (const page of [slide.Master, slide.CustomLayout, slide]) {
        for (const own of page.Shapes) {
            if (page === slide && own.ZOrderPosition >= box.ZOrderPosition)
                break;
            const touches = own.Left < box.Left + box.Width && own.Left + own.Width > box.Left && own.Top < box.Top + box.Height && own.Top + own.Height > box.Top;
            const covers = own.Left <= box.Left && own.Left + own.Width >= box.Left + box.Width && own.Top <= box.Top && own.Top + own.Height >= box.Top + box.Height;
            if (own.Type !== 14 && touches && !isLine(own))
                colors = covers ? seen(own.Fill, colors) : colors.concat(seen(own.Fill, colors));
        }
    }
    return colors;
}
function checkShapes(shapes, behind, what) {
    for (const shape of shapes) {
        if (shape.HasTable) {
            for (let row = 1; row <= shape.Table.Rows.Count; ++row) {
                for (let column = 1; column <= shape.Table.Columns.Count; ++column) {
                    const cell = shape.Table.Cell(row, column).Shape;
                    expectReadable(cell.TextFrame.TextRange, seen(cell.Fill, behind(shape)), what + " table");
                }
            }
        } else if (shape.HasSmartArt) {
            checkShapes(shape.GroupItems, () => behind(shape), what + " diagram");
            expectApart([...shape.GroupItems], behind(shape), what);
            for (const item of shape.GroupItems) {
                const edge = item.Line.Visible && item.Line.Transparency < 1 ? [item.Line.ForeColor.RGB] : [], all = seen(item.Fill, behind(shape)).concat(edge);
                if (item.Fill.Visible && item.Fill.Transparency < 1 && !all.some(color => contrast(color, behind(shape)[0]) > 1.1))
                    faults.push(what + ": shapes without fill and line");
            }
        } else if (shape.HasChart) {
            const chart = shape.Chart, area = seen(chart.ChartArea.Format.Fill, behind(shape));
            if (chart.HasTitle)
                expectReadable({ Text: "title", Font: { Color: chart.ChartTitle.Format.TextFrame2.TextRange.Font.Fill.ForeColor } }, area, what + " chart");
        } else if (shape.HasTextFrame) {
            expectReadable(shape.TextFrame.TextRange, seen(shape.Fill, behind(shape)), what);
        }
    }
}

const sales = [["Branch", "Sales", "Visits"], ["Leeds", "£ 412", "1,400"], ["York", "£ 238", "980"], ["Total", "£ 650", "2,380"]];
function addTable(slide, ...place) {
    const shape = slide.Shapes.AddTable(sales.length, sales[0].length, ...place);
    sales.forEach((row, y) => row.forEach((text, x) => shape.Table.Cell(y + 1, x + 1).Shape.TextFrame.TextRange.Text = text));
    return shape;
}
function addDiagram(slide, layout, ...place) {
    const shape = slide.Shapes.AddSmartArt([...Application.SmartArtLayouts].find(each => each.Id.endsWith(":" + layout)), ...place);
    ["Order", "Pack", "Deliver", "Ask"].forEach((text, i) => (i < shape.SmartArt.Nodes.Count ? shape.SmartArt.Nodes(i + 1) : shape.SmartArt.Nodes.Add()).Text = text);
    return shape;
}
const slides = {
    title(deck) {
        const slide = deck.Slides.Add(1, 1);
        slide.Shapes(1).TextFrame.TextRange.Text = "A year of new branches";
        slide.Shapes(2).TextFrame.TextRange.Text = "Northern Region, spring meeting\rwith guests";
        slide.Shapes(2).TextFrame.TextRange.Paragraphs(2).IndentLevel = 2;
        slide.Shapes.AddTextbox(1, 300, 20, 300, 30).TextFrame.TextRange.Text = "Draft";
        slide.Shapes.AddChart2(-1, 51, 30, 60, 260, 160, true);
    },
    bullets(deck) {
        const slide = deck.Slides.Add(2, 2);
        slide.Shapes(1).TextFrame.TextRange.Text = "What changed this quarter";
        const text = slide.Shapes(2).TextFrame.TextRange;
        text.Text = "Revenue grew by 12 percent\rTwo new branches opened\rLeeds serves 1,400 people\rNext: a shared help desk";
        text.Paragraphs(3).IndentLevel = 2;
    },
    table(deck) { addTable(deck.Slides.Add(3, 11), 66, 144, 828, 240); },
    chart(deck) { deck.Slides.Add(4, 11).Shapes.AddChart2(-1, 51, 66, 144, 828, 342, true); },
    diagram(deck) {
        addDiagram(deck.Slides.Add(5, 11), "steps", 66, 144, 828, 342).SmartArt.SetColor("Many Colors");
    },
    picture(deck) {
        const slide = deck.Slides.Add(6, 11);
        slide.Shapes.AddPicture(folder + "picture.png", 0, -1, 66, 144, 400, 225);
        slide.Shapes.AddShape(5, 500, 144, 394, 100).TextFrame.TextRange.Text = "Our new branch in York";
        slide.Shapes.AddTextbox(1, 500, 270, 394, 100).TextFrame.TextRange.Text = "Open on Sundays";
    },
};

function paint(name, columns, pictures) {
    const width = 240, height = 135, deck = Application.Presentations.Add(0);
    deck.PageSetup.SlideWidth = columns * (width + 6);
    deck.PageSetup.SlideHeight = Math.ceil(pictures.length / columns) * (height + 6);
    const sheet = deck.Slides.Add(1, 12);
    pictures.forEach((file, i) => sheet.Shapes.AddPicture(file, 0, -1, i % columns * (width + 6) + 3, Math.floor(i / columns) * (height + 6) + 3, width, height));
    sheet.Export(folder + name, "", deck.PageSetup.SlideWidth * 4 / 3);
    deck.Close();
}

let pictures = [];
function photograph(slide, name) {
    pictures.push(folder + name + ".png");
    slide.Export(pictures[pictures.length - 1], "", 480);
}
function deckWith(design) {
    const deck = Application.Presentations.Add(0);
    deck.ApplyTemplate(designs + design);
    return [deck, design.replace(".potx", "")];
}

// ---- Designs ----

{
    const deck = Application.Presentations.Add(0), shapes = deck.Slides.Add(1, 12).Shapes;
    [[1, 0, 0, 960, 340, 0xE8B878], [9, 680, 60, 130, 130, 0x80E0FF], [7, 60, 120, 480, 260, 0x8C7060], [7, 320, 180, 420, 200, 0x705848], [1, 0, 340, 960, 200, 0x508C5A]].forEach(([form, x, y, width, height, color]) => {
        const shape = shapes.AddShape(form, x, y, width, height);
        [shape.Fill.ForeColor.RGB, shape.Line.Visible] = [color, 0];
    });
    deck.Slides(1).Export(folder + "picture.png", "", 960);
    deck.Close();
}
for (const file of [...listFolder(designs)].filter(file => file.endsWith(".potx"))) {
    const [deck, name] = deckWith(file);
    expectNoneStruck(deck, name);
    for (const [kind, make] of Object.entries(slides)) {
        make(deck);
        const slide = deck.Slides(deck.Slides.Count), feet = slide.HeadersFooters;
        if (slide.Shapes.HasTitle && !slide.Shapes.Title.TextFrame.TextRange.Text)
            slide.Shapes.Title.TextFrame.TextRange.Text = "Sales by branch";
        [feet.Footer.Visible, feet.SlideNumber.Visible, feet.DateAndTime.Visible, feet.DateAndTime.UseFormat] = [-1, -1, -1, -1];
        feet.Footer.Text = "Northern Region";
        checkShapes(slide.Shapes, shape => below(slide, shape), name + " " + kind);
        photograph(slide, name + "-" + kind);
    }
    deck.Close();
}
paint("designs.png", Object.keys(slides).length, pictures);

// ---- Styles ----

/// Puts several things on each slide, and gives every one of them a look of its own.
function showAll(deck, name, looks, columns, rows, make) {
    looks.forEach((look, i) => {
        const perSlide = columns * rows, at = i % perSlide, width = 940 / columns, height = 520 / rows;
        const slide = at ? deck.Slides(deck.Slides.Count) : deck.Slides.Add(deck.Slides.Count + 1, 12);
        const made = make(slide, look, 15 + at % columns * width, 15 + Math.floor(at / columns) * height, width - 10, height - 10);
        checkShapes([made], () => ground(slide), name + " " + (look.Name || look));
        if (at === perSlide - 1 || i === looks.length - 1)
            photograph(slide, name + deck.Slides.Count);
    });
}
const tableStyles = readFile(designs + "../../../res/tables/styles.xml").match(/<style [^>]*>/g).map(style => ({
    Id: style.match(/id="([^"]*)"/)[1], Name: style.match(/name="([^"]*)"/)[1], index: +style.match(/index="([^"]*)"/)[1] })).sort((a, b) => a.index - b.index);
// They are the same in all programs: these put dark words on the theme's colour, or count on a light slide.
const asEverywhere = /^Themed|^Light Style 2 - /;
const layouts = ["steps", "journey", "labels", "overlap", "matrix", "cycle", "target"], touching = ["target", "crossroads"];
for (const file of ["Vyn.potx", "Midnight.potx"]) {
    pictures = [];
    const [deck, name] = deckWith(file);
    showAll(deck, name + " tables", tableStyles.filter(style => !asEverywhere.test(style.Name)), 3, 3, (slide, style, ...place) => {
        const shape = addTable(slide, ...place);
        shape.Table.ApplyStyle(style.Id);
        return shape;
    });
    showAll(deck, name + " shapes", [...Array(42).keys()].map(style => style + 1), 7, 6, (slide, style, ...place) => {
        const shape = slide.Shapes.AddShape(5, ...place);
        slide.Shapes.Range(slide.Shapes.Count).ShapeStyle = style;
        shape.TextFrame.TextRange.Text = "Style " + style;
        return shape;
    });
    const ready = designs + "../../Vyn Default Object/Preset Slide Layout/wideLayout/";
    for (const slideFile of [...listFolder(ready)].filter(each => each.endsWith(".pptx"))) {
        deck.Slides.InsertFromFile(ready + slideFile, deck.Slides.Count + 1);
        const slide = deck.Slides(deck.Slides.Count);
        checkShapes(slide.Shapes, shape => below(slide, shape), name + " " + slideFile);
        photograph(slide, name + " " + slideFile);
    }
    const outlined = 205;
    showAll(deck, name + " charts", [201, 202, 203, 204, outlined, 206, 207, 208], 4, 2, (slide, style, ...place) => {
        const shape = slide.Shapes.AddChart2(-1, 51, ...place, true), chart = shape.Chart;
        chart.ChartStyle = outlined; // leaves nothing to the next one
        chart.ChartStyle = style;
        same(chart.SeriesCollection(1).Format.Fill.Transparency > 0, style === outlined, "transparency of chart style " + style);
        const bar = chart.SeriesCollection(1).Format, area = seen(chart.ChartArea.Format.Fill, ground(slide))[0];
        const visible = style === outlined ? bar.Line.ForeColor.RGB : seen(bar.Fill, [area])[0];
        if (rounded(contrast(visible, area)) < 3)
            faults.push(name + " chart style " + style + ": bars drown");
        return shape;
    });
    const styles = [...Application.SmartArtQuickStyles].map(style => style.Name), looks = [];
    [...Application.SmartArtColors].forEach((color, i) => {
        // Sets without fills meet each style.
        for (const style of color.Id.endsWith(":outline") ? styles : [styles[i % styles.length]])
            looks.push({ color: color.Name, style, layout: layouts[looks.length % layouts.length], Name: color.Name + ", " + style });
    });
    for (const style of styles) {
        for (const color of ["Main Color", "Dark"])
            touching.forEach(layout => looks.push({ color, style, layout, Name: layout + ", " + color + ", " + style }));
    }
    showAll(deck, name + " diagrams", looks, 4, 3, (slide, look, ...place) => {
        const shape = addDiagram(slide, look.layout, ...place);
        shape.SmartArt.SetColor(look.color);
        shape.SmartArt.SetQuickStyle(look.style);
        return shape;
    });
    deck.Close();
    paint(name + " styles.png", 6, pictures);
}
if (faults.length)
    throw new Error(faults.length + " places can't be read:\n" + faults.join("\n"));
