// Shapes and their formats: written, undone, saved and opened again; connected, grouped, merged, drawn by points. Argument: a folder.
const rounded = value => typeof value === "number" ? Math.round(value * 100) / 100 : value;
const file = arguments[0] + "/shapes.pptx";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 2), shapes = slide.Shapes;
const box = shapes.AddShape(5, 50, 50, 200, 100);
box.Name = "box";
box.TextFrame.TextRange.Text = "Round and round";

// Single properties: [owner, member, value, what is read then]
const ownersOf = shape => ({
    shape, fill: shape.Fill, inner: shape.Fill.ForeColor, line: shape.Line, outer: shape.Line.ForeColor, shadow: shape.Shadow,
    shade: shape.Shadow.ForeColor, glow: shape.Glow, shine: shape.Glow.Color, edge: shape.SoftEdge, mirror: shape.Reflection,
    solid: shape.ThreeD, rim: shape.ThreeD.ContourColor, frame: shape.TextFrame2
});
const owners = ownersOf(box);
const cases = [
    ["shape", "Left", 60.5], ["shape", "Top", 70], ["shape", "Width", 220], ["shape", "Height", 90], ["shape", "Rotation", 30],
    ["shape", "AlternativeText", "A “box” & more"], ["shape", "Title", "box"], ["shape", "LockAspectRatio", true, -1],
    ["shape", "AutoShapeType", 6], ["shape", "Visible", false, 0], ["shape", "Visible", true, -1],
    ["inner", "RGB", 0x3366CC], ["inner", "ObjectThemeColor", 6], ["inner", "Brightness", 0.4], ["fill", "Transparency", 0.25],
    ["line", "Weight", 4.5], ["line", "DashStyle", 4], ["line", "Style", 3], ["outer", "RGB", 0x800000], ["line", "Transparency", 0.5],
    ["shadow", "Visible", true, -1], ["shadow", "OffsetX", 5], ["shadow", "OffsetY", -3], ["shadow", "Blur", 6], ["shade", "RGB", 0x004080],
    ["glow", "Radius", 8], ["shine", "ObjectThemeColor", 7], ["edge", "Radius", 2], ["mirror", "Type", 3], ["mirror", "Offset", 4],
    ["solid", "BevelTopType", 3], ["solid", "BevelTopInset", 7], ["solid", "PresetMaterial", 5], ["solid", "ContourWidth", 2], ["rim", "RGB", 0x00FF00],
    ["frame", "PathFormat", 2], ["frame", "PathFormat", 0], ["frame", "WarpFormat", 12], ["frame", "Orientation", 3], ["frame", "NoTextRotation", true, -1],
];
for (const [name, member, value, read = value] of cases) {
    const owner = owners[name], before = owner[member];
    owner[member] = value;
    same(rounded(owner[member]), read, member);
    deck.Undo();
    same(owner[member], before, member + " after undoing");
    deck.Redo();
    same(rounded(owner[member]), read, member + " after redoing");
}

// Forms may begin beyond the corner of the page.
for (const added of [shapes.AddShape(1, -20, -10, 100, 60), shapes.AddTextbox(1, -20, -10, 100, 60), shapes.AddTextEffect(1, "art", "Arial", 40, false, false, -20, -10)]) {
    same([added.Left, added.Top], "-20,-10", "place of " + added.Name);
    added.Delete();
}

// Two plain colours have as little in common as any others.
{
    const pair = [0x0000FF, 0x00FF00].map(color => {
        const added = shapes.AddShape(1, 0, 0, 20, 20);
        added.Fill.ForeColor.RGB = color;
        return added.Name;
    });
    const both = shapes.Range(pair);
    same([both.Fill.ForeColor.Type, both.Fill.ForeColor.ObjectThemeColor], "-2,-2", "colour of two shapes");
    both.Delete();
}

// A compound line stays where there is nothing inside the form that it would blur.
const face = shapes.AddShape(1, 10, 300, 60, 60);
for (const [form, style] of [[9, 2], [17, 1]]) {
    face.Line.Style = 2;
    face.AutoShapeType = form;
    same(face.Line.Style, style, "line of form " + form);
}
face.Delete();

// Connectors follow their shapes
const ball = shapes.AddShape(9, 400, 250, 100, 80), rod = shapes.AddConnector(1, 0, 0, 10, 10), ends = rod.ConnectorFormat;
box.Rotation = 0;
rod.Name = "rod";
ball.Name = "ball";
ends.BeginConnect(box, 3);
ends.EndConnect(ball, 2);
const endOf = () => [rod.Left + rod.Width, rod.Top + rod.Height].map(Math.round);
const place = endOf();
ball.Left += 50;
same(endOf(), [place[0] + 50, place[1]], "end of a connector whose shape moved");
ends.EndDisconnect();
ball.Left -= 50;
same([endOf(), ends.EndConnected, ends.BeginConnectedShape.Name, ends.BeginConnectionSite], [place[0] + 50, place[1], 0, "box", 3], "loose end");
ends.EndConnect(ball, 2);
const twins = shapes.Range(["box", "ball", "rod"]).Duplicate(), twin = twins.Item(3).ConnectorFormat, only = rod.Duplicate();
same([twin.BeginConnectedShape.Id, twin.EndConnectedShape.Id, only.ConnectorFormat.BeginConnected], [twins.Item(1).Id, twins.Item(2).Id, 0], "ends of copied connectors");
twins.Delete();
only.Delete();
fails(() => ends.EndConnect(ball, 99));
fails(() => ball.ConnectorFormat.Type);

// Handles and points
const arrow = shapes.AddShape(33, 600, 60, 100, 60);
arrow.Name = "arrow";
arrow.Adjustments.SetItem(1, 0.75);
same([arrow.Adjustments.Count, arrow.Adjustments(1)], "2,0.75", "handle");
fails(() => arrow.Adjustments(3));
const arc = shapes.AddShape(25, 600, 60, 100, 60);
same([arc.Adjustments(1), arc.Adjustments(2)], "-90,0", "angles in degrees");
arc.Adjustments.SetItem(1, -150);
same(arc.Adjustments(1), "-150", "an angle that was set");
arc.Delete();
const builder = shapes.BuildFreeform(0, 600, 300);
builder.AddNodes(0, 0, 700, 310, 0, 0, 0, 0);
builder.AddNodes(1, 1, 720, 330, 720, 380, 700, 400);
builder.AddNodes(0, 0, 600, 300, 0, 0, 0, 0);
const drawn = builder.ConvertToShape(), points = drawn.Nodes;
drawn.Name = "drawn";
same([drawn.Type, drawn.Left, drawn.Top, drawn.Height, points.Count].map(Math.round), "5,600,300,104,11", "drawn shape");
points.SetPosition(1, 580, 290);
points.Insert(1, 0, 0, 650, 280, 0, 0, 0, 0);
same([drawn.Left, drawn.Top, points.Count].map(Math.round), "580,280,12", "moved points");
deck.Undo();
same([drawn.Top, points.Count].map(Math.round), "290,11", "points after undoing");
fails(() => points.Delete(12));

// Several become one, and one becomes several
const pair = () => {
    const one = shapes.AddShape(1, 100, 400, 100, 80), other = shapes.AddShape(9, 150, 430, 100, 80);
    return shapes.Range([one.Name, other.Name]);
};
const count = shapes.Count;
const group = pair().Group();
group.Name = "group";
group.Left = 300;
same([shapes.Count, group.GroupItems.Count, group.GroupItems(2).Left, group.GroupItems(1).ParentGroup.Name], [count + 1, 2, 350, "group"], "group");
group.Shadow.IncrementOffsetX(3);
same([group.GroupItems(1).Shadow.OffsetX, group.GroupItems(2).Shadow.OffsetX], [3, 3], "shadows of members");
deck.Undo();
same([group.Ungroup().Count, shapes.Count], [2, count + 2], "shapes without their group");
deck.Undo();
pair().MergeShapes(1);
same([shapes.Count, Math.round(shapes(shapes.Count).Left), Math.round(shapes(shapes.Count).Width)], [count + 2, 150, 50], "overlap of two");
shapes(shapes.Count).Name = "overlap";
shapes.Title.Delete();
same(shapes.Title, null, "missing title");
shapes.AddTitle().TextFrame.TextRange.Text = "Back";
fails(() => box.ScaleWidth(2, true));
slide.Export(arguments[0] + "/scaled.png", "png", 60, 40);
const scaled = shapes.AddPicture(arguments[0] + "/scaled.png", false, true, 0, 0, 10, 10), wide = box.Width;
shapes.Range([scaled.Name, "box"]).ScaleWidth(1, true);
same([scaled.Width > 10, box.Width], [true, wide], "sizes after scaling pictures among others");
const whole = scaled.Width;
scaled.ScaleWidth(0.5, true);
scaled.PictureFormat.CropLeft = whole / 4;
same([scaled.Width / whole, scaled.PictureFormat.CropLeft / whole].map(part => Math.round(8 * part)), "3,2", "a quarter cropped off a picture that shows smaller");
// Showing all of a picture again leaves what was seen of it where it was; connectors follow its edge.
scaled.Rotation = 90;
scaled.Flip(0);
const wire = shapes.AddConnector(1, 0, 0, 10, 10);
wire.ConnectorFormat.EndConnect(scaled, 1);
const seenAt = () => [scaled.Left, scaled.Top, scaled.Width, wire.Left + wire.Width, wire.Top + wire.Height].map(Math.round);
const cropped = seenAt(), hidden = scaled.PictureFormat.CropLeft;
scaled.PictureFormat.Crop.Reset();
const shown = seenAt();
scaled.Left += 1;
scaled.Left -= 1;
same(seenAt(), shown, "end of a connector at a picture that shows whole");
scaled.PictureFormat.CropLeft = hidden;
same(seenAt(), cropped, "place of a turned picture that was cropped again");
wire.Delete();
scaled.Delete();
fails(() => shapes.AddTitle());
shapes.Placeholders(1).PlaceholderFormat.Type === 1 ? shapes.Placeholders(2).Delete() : shapes.Placeholders(1).Delete();
shapes.AddPlaceholder(2);
same(shapes.Placeholders.Count, 2, "placeholders with the one for any content back");
fails(() => shapes.AddPlaceholder(2));
fails(() => shapes.Range([shapes.AddTable(2, 2).Name, "ball"]).Group());
deck.Undo();
shapes.AddLabel(1, 60, 300, 100, 50).TextFrame.TextRange.Text = "A label that doesn't wrap";

// Ranges have what is there, in the order of the page
same([shapes.Range([2, 1, 1, 99]).Count, shapes.Range([2, 1])(1).Name], [2, shapes(1).Name], "shapes in their order");
fails(() => shapes.Range(["nobody", 0]));
same([ball.Parent.Name, ball.Fill.Parent.Name, ball.Application.Name], [slide.Name, "ball", Application.Name], "whose they are");

// Ranges change all and answer what is common
const some = shapes.Range(["ball", "arrow"]);
some.Fill.TwoColorGradient(1, 1);
some.Fill.GradientStops.Insert(0x00FFFF, 0.5, 0.1, 2);
same([some.Fill.Type, ball.Fill.GradientStops.Count, arrow.Fill.GradientStops(2).Color.RGB, some.Width, some.Height], "3,3,65535,100,9999999", "range");
ball.Line.Weight = 3;
ball.Line.ForeColor.RGB = 0;
same([some.Line.Weight, some.Line.DashStyle, some.Line.ForeColor.RGB, some.Line.ForeColor.Type], "-2,1,-2147483647,-2", "differing lines");
ball.PickUp();
drawn.Apply();
same(drawn.Fill.GradientStops.Count, 3, "picked up format");
arrow.Shadow.Visible = false;
some.Shadow.Visible = -3;
same([ball.Shadow.Visible, arrow.Shadow.Visible], "-1,-1", "shadows switched on for all");
some.Align(0, false);
same(ball.Left, arrow.Left, "aligned shapes");

arrow.Fill.PresetTextured(20);

// The file keeps all of it
const state = page => cases.map(([name, member]) => member + " " + rounded(ownersOf(page.Shapes("box"))[name][member]))
    .concat([...page.Shapes].map(shape => [shape.Name, shape.Type, shape.AutoShapeType, Math.round(shape.Left), Math.round(shape.Top),
        Math.round(shape.Width), Math.round(shape.Height), shape.Fill.Type, shape.ZOrderPosition])).join("\n");
const before = state(slide);
slide.Export(arguments[0] + "/shapes.png", "png");
deck.SaveAs(file);
deck.Close();
const again = Application.Presentations.Open(file), page = again.Slides(1);
same(state(page), before, "shapes in the file");
same([page.Shapes("rod").ConnectorFormat.EndConnectedShape.Name, page.Shapes("arrow").Adjustments(1), page.Shapes("drawn").Nodes.Count,
    page.Shapes("group").GroupItems(1).Left], "ball,0.75,11,300", "what belongs to shapes in the file");
same([page.Shapes("arrow").Fill.PresetTexture, page.Shapes("arrow").Fill.TextureName], "20,water", "texture in the file");
// Pictures get the name that they were asked for; what is deleted leaves its range
// A page twice as wide, but no higher: so is the shape
const sizes = [1, 2].map(wide => {
    const file = arguments[0] + "/wide.png";
    page.Shapes("arrow").Export(file, 2, 960 * wide, 540);
    const picture = page.Shapes.AddPicture(file, 0, -1, 0, 0), size = [picture.Width, picture.Height];
    picture.Delete();
    return size;
});
same([sizes[1][0] / sizes[0][0], sizes[1][1] / sizes[0][1]].map(Math.round), "2,1", "stretched export");
page.Shapes("arrow").Export(arguments[0] + "/arrow.data", 0);
const title = again.SlideMaster.Shapes.Range(1), words = () => again.Slides.Add(1, vyLayoutTitle).Shapes(1).TextFrame.TextRange.Font.Color.RGB;
const plainWords = words();
title.ShapeStyle = 5;
same([title.ShapeStyle, words() === plainWords], "5,true", "style of a title on its master");
{
    const box = page.Shapes.AddTextbox(1, 0, 0, 200, 50), words = box.TextFrame2.TextRange.Font;
    box.TextFrame.TextRange.Text = "yellow";
    words.Highlight.RGB = 0x00FFFF;
    page.Shapes.Range(page.Shapes.Count).ShapeStyle = 9; // with white words
    same(words.Fill.ForeColor.RGB === 0xFFFFFF, false, "ink of highlighted words in a new style");
    box.Delete();
}
const listOf = shape => shape.TextFrame.TextRange.Paragraphs(1).ParagraphFormat.Bullet;
const masterList = listOf(again.SlideMaster.Shapes(2)), slideList = listOf(again.Slides.Add(1, vyLayoutText).Shapes(2));
const lists = [slideList.Type];
for (const isVisible of [0, -1]) {
    masterList.Visible = isVisible;
    lists.push(masterList.Type, slideList.Type);
}
same(lists, "1,0,0,2,2", "slides have the lists of their master");
const gone = page.Shapes.Range(["arrow", "ball"]);
gone.Delete();
gone.Delete(); // nothing is left to do
same(gone.Count, 0, "range of deleted shapes");
again.Close();
// Members of a group are copied as they look.
const loose = Application.Presentations.Add(0).Slides.Add(1, vyLayoutBlank).Shapes;
const family = loose.Range([loose.AddShape(33, 100, 100, 60, 40).Name, loose.AddShape(1, 300, 200, 60, 40).Name]).Group();
family.Width *= 2;
family.Rotation = 90;
family.Fill.ForeColor.RGB = 0x1122EE;
family.GroupItems(1).Copy();
const look = shape => [shape.Left, shape.Top, shape.Width, shape.Height, shape.Rotation, shape.Fill.ForeColor.RGB].map(Math.round);
const copied = look(loose.Paste().Item(1));
same(copied, look(family.Ungroup().Item(1)), "copy of a group's member");

// A group whose members become one is none any more.
const open = Application.Presentations.Add().Slides.Add(1, vyLayoutBlank).Shapes;
open.Range([open.AddShape(1, 10, 10, 60, 40).Name, open.AddShape(1, 40, 20, 60, 40).Name]).Group();
for (const number of [1, 2])
    open(1).GroupItems(number).Select(number === 1);
runCommand("UniteShapes");
same([open.Count, open(1).Type, Math.round(open(1).Width)], [1, 5, 90], "union of a group's members");

// Pieces of a shape that has a name can be told apart.
open(1).Name = "Whole";
open.AddShape(9, 80, 20, 60, 40).Name = "Other";
open.Range().Select();
runCommand("FragmentShapes");
same([...open].filter(shape => shape.Name === "Whole").length + " of " + open.Count, "1 of 3", "pieces with the old name");

// Connectors follow what people turn, and leave nothing behind when their copies are undone.
while (open.Count)
    open(1).Delete();
const wheel = open.AddShape(1, 300, 200, 200, 40), shaft = open.AddConnector(1, 0, 0, 10, 10);
shaft.ConnectorFormat.EndConnect(wheel, 2);
const reach = Math.round(shaft.Left + shaft.Width);
wheel.Select();
runCommand("RotateRight");
same(Math.round(shaft.Left + shaft.Width) - reach, 100, "end of a connector whose shape was turned");
open.Range().Group();
open(1).Ungroup();
open.Range().Select();
runCommand("Duplicate");
runCommand("Undo");
runCommand("Undo");
open(1).Left += 5;
same(open.Count, 1, "group that was taken apart");

// Whoever works on a member takes its group apart without selecting that first.
const couple = [1, 9].map(kind => open.AddShape(kind, 100, 20 * kind, 30, 10).Name);
open.Range(couple).Group().GroupItems(2).Select();
const groups = open.Count;
runCommand("UnGroup");
same(open.Count - groups, 1, "shapes more after the group of a selected member was taken apart");
open.Range(couple).Delete();

// A turned text box that gets another width stays in its place, whatever height its text takes then.
const turned = open.AddTextbox(1, 50, 100, 120, 20);
turned.TextFrame.TextRange.Text = "Well-known red-figure vase, printed by hand";
turned.Rotation = 90;
turned.Left = 50;
turned.Top = 100;
turned.Width = 200;
same([turned.Left, turned.Top, turned.Width].map(Math.round), "50,100,200", "place of a turned text box");
turned.Delete();

// Bent letters fill any size that people give them, also in a group.
const bent = open.AddTextbox(1, 0, 0, 100, 40);
bent.TextFrame.TextRange.Text = "Camp";
bent.TextEffect.PresetShape = 20;
bent.Width = 400;
same(Math.round(bent.Width), 400, "width of bent text");
const banner = open.Range([bent.Name, open.AddShape(1, 0, 200, 400, 40).Name]).Group();
banner.Width = 200;
same(Math.round(banner.GroupItems(1).Width), 200, "width of bent text in a group");

print("shapes written, undone, saved and found again");
{
    // What older scripts ask for in passing
    const deck = Application.Presentations.Add(), slide = deck.Slides.Add(1, 12), shapes = slide.Shapes;
    same(shapes.AddTable(100, 3).Table.Rows.Count, 100, "rows of a long table");
    fails(() => shapes.AddConnector(4, 1, 1, 50, 50), "a connector of no kind");
    fails(() => shapes.PasteSpecial(99), "pasting as nothing");
    same(Application.ComAddIns.Count, 0, "add-ins of other systems");
    const shape = shapes.AddShape(1, 10, 10, 50, 50), effects = slide.TimeLine.MainSequence;
    for (const kind of [1, 55])
        effects.AddEffect(shape, kind, 0, 1, 0, -1);
    shape.AnimationSettings.Animate = 0;
    same(effects.Count, 0, "effects of a shape that isn't animated");
    deck.Designs(1).SlideMaster.Copy();
    deck.Designs.Paste(1);
    same(deck.Designs.Count, 2, "designs after pasting one");
    const old = deck.Designs(2).Name;
    same(deck.Designs(1).Name, "1_" + old, "the name of a copied design");
}
{
    // Copies on a master lie as deep as their originals; elsewhere they lie on top
    const deck = Application.Presentations.Add(), slide = deck.Slides.Add(1, 12), shapes = slide.Shapes;
    for (const left of [10, 100, 200])
        shapes.AddShape(1, left, 10, 50, 50);
    const master = deck.Designs(1).SlideMaster, count = master.Shapes.Count;
    shapes.Range([3, 1]).CopyTo(master, true);
    same([master.Shapes(1).Left, master.Shapes(3).Left, master.Shapes.Count], [10, 200, count + 2], "shapes copied to a master");
    const other = deck.Slides.Add(2, 12);
    shapes.Range([1, 3]).InsertRelationshipMapToSlide(other);
    same(other.Shapes.Count, 2, "shapes copied to a slide");
    same([shapes.Range([1, 2]).GroupInViewAndSelect().Type, shapes.Count], [6, 2], "a new group");

    const bare = arguments[0] + "/bare.png";
    slide.Export(bare, ".PNG", 60, 40);
    const picture = shapes.AddPicture(bare).PictureFormat;
    same([picture.GetPictureExtension(), picture.IsEditablePicture], ["png", -1], "a picture");
    fails(() => picture.Set_PicFrame(arguments[0] + "/nowhere.png"), "a frame that isn't there");
    picture.GetPictureImage(arguments[0] + "/again.png");
    fails(() => shapes(1).PictureFormat.GetPictureImage(arguments[0] + "/none.png"), "the picture of a rectangle");
    same([picture.CanDecreResolution(220), listFolder(arguments[0]).filter(name => name === "again.png" || name === "none.png")], "false,again.png", "what pictures tell");
}

{ // Of a range some may be gone
    const page = Application.Presentations.Add(0).Slides.Add(1, vyLayoutTitle), both = page.Shapes.Range([1, 2]);
    page.Shapes(2).Delete();
    both.Copy();
    same(page.Shapes.Paste().Count, 1, "shapes that are still there");
}
