// What a presentation tells beyond its slides is found, shown and removed.
const deck = Application.Presentations.Add();
for (let i = 1; i <= 3; ++i)
    deck.Slides.Add(i, vyLayoutBlank).Name = "S" + i;
const slide = deck.Slides(2), add = (left, name) => {
    const shape = slide.Shapes.AddShape(1, left, 10, 50, 50);
    shape.Name = name;
    return shape;
};
add(10, "hidden").Visible = false;
add(5000, "outside").ActionSettings(1).Hyperlink.Address = "https://example.com/"; // told once, as lying outside
add(10, "linked").TextFrame.TextRange.Text = "here";
slide.Shapes("linked").TextFrame.TextRange.ActionSettings(1).Hyperlink.Address = "https://example.com/";
add(-50, "touching");
deck.Slides(3).SlideShowTransition.Hidden = true;
deck.Slides(1).NotesPage.Shapes.Placeholders(2).TextFrame.TextRange.Text = "for me";
deck.CustomDocumentProperties.Add("Client", "ACME");

const inspector = deck.Securities;
same(inspector.Count, 0, "findings before looking");
function findings() {
    inspector.Inspect();
    return [...inspector].filter(kind => !/Propert/.test(kind.Name)).map(kind => kind.Level + " " + kind.Name + ": " + [...kind].map(one => one.Description));
}
same(findings().join("; "), "1 Hyperlink: https://example.com/; 2 Set Hidden Object: S2 hidden; 2 Object Out Of Slide: S2 outside; "
    + "3 Speaker Notes: for me; 3 Hide Slide: S3 ", "findings");
const byName = name => [...inspector].find(kind => kind.Name === name);
same([...byName("Custom Property")].some(one => one.Description === "Client: ACME"), true, "properties");

byName("Set Hidden Object")(1).Select();
same(deck.Windows(1).View.Slide.Name, "S2", "slide of a finding");
while (findings().length)
    [...inspector].find(kind => !/Propert/.test(kind.Name))(1).Remove();
same([deck.Slides.Count, slide.Shapes.Count, slide.Shapes("linked").TextFrame.TextRange.Text], "2,2,here", "what is left");
print("found and removed");
