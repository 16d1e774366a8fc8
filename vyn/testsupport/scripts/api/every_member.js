// Calls every member of every object that a deck with a bit of everything leads to, with good and with wrong arguments.
// members.js, the list of all of them, and objects.js stand in front of this text. Argument: a folder to write to.
const folder = arguments[0];
const faults = [];

// What this program has nothing for; it says so.
const absent = /\.(PictureEffects|ChartUnitEffect|Callout|DisplaySlideMiniature|ComAddIns|AddToFavorites|CreateNewDocument|SetDefaultChart|Regroup|Arrange|PlaySettings\.\w+|ChartColorFormat\.SchemeColor|ChartTitle\.Fill\.BackColor\.SchemeColor|Format\.AutoShapeType|GroupItems\.Range|ThemeColorScheme\.Save|TextStyles\.Item|CategoryLabelLevel|SeriesNameLevel|WallsAndGridlines2D|OcrText|Bullet\.Font\.\w+)\b/;
const report = fault => absent.test(fault) && /is not implemented$/.test(fault) || faults.push(fault);
const same = (a, b) => String(a) === String(b) || Math.abs(a - b) < 0.01;

function countOf(object, kind) {
    try {
        return membersOf(kind).some(member => member[0] === "Count") ? object.Count || 0 : 0;
    } catch (error) {
        return 0;
    }
}

// An object for each kind, found by reading properties and items. Collections with items are better than empty ones.
const found = {};
const expected = /has no value here|isn't possible here/;
function visit(object, path) {
    const kind = kindOf(object), count = countOf(object, kind);
    if (!api[kind] || (found[kind] && (found[kind].count || !count)))
        return;
    found[kind] = { object, path, count };
    for (const [name, how, types] of membersOf(kind)) {
        if (how !== "Get" || types)
            continue;
        try {
            const value = object[name];
            if (isObject(value))
                visit(value, path + "." + name);
        } catch (error) {
            if (!expected.test(error.message))
                report(path + "." + name + ": " + error.message);
        }
    }
    try {
        if (count)
            visit(object(1), path + "(1)");
    } catch (error) {
    }
}

const deck = makeDeck(), full = deck.Slides(3);
const before = folder + "/before.pptx", after = folder + "/after.pptx";
visit(full.Shapes, "Shapes");
for (let i = 1; i <= full.Shapes.Count; ++i) {
    for (const part of ["Chart", "Table", "ConnectorFormat", "GroupItems", "TextFrame2", "TextEffect", "Fill"]) {
        try {
            visit(full.Shapes(i)[part], "Shapes(" + i + ")." + part);
        } catch (error) {
        }
    }
}
visit(full, "Slides(3)");
deck.Securities.Inspect();
visit(Application, "Application");

// What was read can be set. A second time it changes nothing: the first one may pin down what came from a layout.
function setBack(object, member, name) {
    let value;
    try {
        value = object[name];
    } catch (error) {
        return;
    }
    try {
        object[name] = value;
        if (!same(object[name], value))
            report(member + " = " + value + " gives " + object[name]);
        deck.Saved = true;
        object[name] = value;
        if (deck.Saved === 0 && name !== "Saved")
            report(member + " = " + value + " changes the deck, though nothing is new");
    } catch (error) {
        const isNone = value === 0 && /(Color|Style|NodeValue)$/.test(name);
        const isMixed = value === -2 || value === "" || isNone || isObject(value);
        if (!isMixed)
            report(member + " refuses what it answers, " + value + ": " + error.message);
    }
}

function refuses(object, member, name, types) {
    if (types.endsWith("*"))
        return;
    try {
        object[name](...Array(types.length + 1).fill(1));
        report(member + " takes " + (types.length + 1) + " arguments");
    } catch (error) {
        if (!error.message.includes(name))
            report(member + " says of wrong arguments only: " + error.message);
    }
}

// Usual arguments of each kind; objects and some texts go by their names.
const samples = { i: 1, e: 1, f: 20, z: 20, b: true, t: 1, s: "some text", v: 1, a: [1, 2] };
const byName = {
    fileName: folder + "/written.pptx", path: folder + "/written", templateName: () => before, macroName: "", text: "words",
    mergeTo: () => found.Table.object.Cell(1, 2), original: () => deck.SlideMaster.Design, layout: () => deck.SlideMaster.CustomLayouts(1),
    master: () => deck.SlideMaster, shape: () => full.Shapes(1), document: () => deck, connectedShape: () => full.Shapes(2)
};
// They end the program or the deck, start shows, or reach for what lies outside.
const leftOut = /^(Quit|Close|Run|PrintOut|Exit|ExitShow|Play|Follow|Open|Undo|Redo|BeginScriptTransaction|CommitScriptTransaction|RollbackScriptTransaction|NewWindow|Show|Execute|Compare)$/;
function call(object, member, name, types, names) {
    const given = [...types].filter(type => type === type.toLowerCase() && type !== "*").map((type, i) => {
        const own = byName[names[i]];
        return "ie".includes(type) ? samples[type] : typeof own === "function" ? own() : own !== undefined ? own : samples[type];
    });
    deck.Saved = true;
    try {
        object[name](...given);
    } catch (error) {
        if (/not implemented|failed \(0x/.test(error.message) || !error.message.includes(name))
            report(member + "(" + given + "): " + error.message);
    }
    if (deck.Saved === 0)
        deck.Undo(1);
}

function eachMember(wanted, visit) {
    for (const kind in found) {
        for (const [name, how, types, names] of membersOf(kind)) {
            if (how === wanted)
                visit(found[kind].object, found[kind].path + "." + name, name, types, names);
        }
    }
}
eachMember("Put", setBack);
eachMember("Method", refuses);
deck.SaveCopyAs(before);
eachMember("Method", (object, member, name, types, names) => leftOut.test(name) || call(object, member, name, types, names));
deck.SaveCopyAs(after);
if (Application.Presentations.Compare(before, after, folder + "/differences.txt"))
    report("undoing the calls left the deck changed, see " + folder + "/differences.txt");
const kinds = Object.keys(found).length;
print(kinds + " kinds of objects: " + (faults.length ? faults.length + " faults\n" + faults.join("\n") : "every member answers"));
if (faults.length || kinds < 100)
    throw new Error("members that don't do what they say");
