// Members of whatever objects come along, in any order, with odd arguments: each answers or says what is wrong, soon, and
// undoing takes all of it back. members.js and objects.js stand in front of this text.
// Arguments: a folder to write to; a seed; how many calls. A crash is had again with the seed that "play" printed.
const folder = arguments[0], seed = Number(arguments[1] || 1), most = Number(arguments[2] || 3000);
const longest = 5000; // milliseconds

let state = seed;
const number = below => (state = (Math.imul(state, 1103515245) + 12345) >>> 0, (state >>> 8) % below);
const any = list => list[number(list.length)];

// They end the program, run others, print, or wait for people.
const leftOut = /Password|ScriptTransaction|^Save|^(Undo|Redo|Quit|Close|Exit|Run|PrintOut|Play|Follow|FollowHyperlink|Execute|Activate|SendMail|SendForReview)$/;
const odd = {
    i: [0, 1, 2, 3, -1, -2, 7, 100, 65536, 2147483647, -2147483648],
    f: [0, 1, 20, -5, 0.001, 1e9, -1e30, 1e300, NaN, Infinity],
    b: [true, false, -1, 0, 1],
    s: ["", "some text", "1", "x".repeat(5000), "\ud800%1%n", "\r\v\t", "=A1", "#REF!", "مرحبا"],
    a: [[], [1], [1, 2], ["", 5], [[1, 2], [3]], [1e9]],
};
odd.v = [].concat(...Object.values(odd), undefined, null);
odd["*"] = odd.v;

const before = folder + "/before.pptx", after = folder + "/after.pptx", report = folder + "/differences.txt";
const made = makeDeck();
made.SaveAs(before);
made.Close();
const deck = Application.Presentations.Open(before), objects = []; // nothing to undo yet

const isFile = /file|path|folder|name$/i;
function argument(type, name) {
    if (isFile.test(name || "") && type === "s")
        return folder + "/" + any(["written.pptx", "written", "written.png", "nothing.pptx", ""]);
    if (type === "o" || number(12) === 0)
        return any(objects).object;
    return any(odd[number(15) ? type : "v"] || odd.v);
}
function keep(value, path) {
    if (!isObject(value) || !api[kindOf(value)])
        return;
    const made = { object: value, kind: kindOf(value), path };
    objects.length < 300 ? objects.push(made) : objects[20 + number(280)] = made;
}
/// What people see first is always among them, whatever was deleted.
function refresh() {
    const first = [[Application, "Application"], [deck, "deck"]];
    for (let page = 1; page <= deck.Slides.Count; ++page) {
        const slide = deck.Slides(page);
        first.push([slide, "Slides(" + page + ")"]);
        for (let i = 1; i <= slide.Shapes.Count; ++i)
            first.push([slide.Shapes(i), "Slides(" + page + ").Shapes(" + i + ")"]);
    }
    first.slice(0, 20).forEach(([object, path], i) => objects[i] = { object, kind: kindOf(object), path });
}
const told = value => isObject(value) ? "an object" : typeof value === "string" ? JSON.stringify(value.slice(0, 30)) : String(value);

const faults = [];
function takeBack(i) {
    try {
        deck.Undo(1000);
    } catch (error) { // there was nothing
    }
    deck.SaveCopyAs(after);
    if (!Application.Presentations.Compare(before, after, report))
        return;
    const changes = readFile(report).split("\n").filter(line => line && !/printOption|viewProps/.test(line)); // how to print and how to look at it have no steps
    if (changes.length)
        throw new Error("undoing the calls before " + i + " left the deck changed: " + changes.slice(0, 20).join("\n"));
}
for (let i = 0; i < most; ++i) {
    if (i % 60 === 0) {
        if (i)
            takeBack(i);
        refresh();
    }
    const { object, kind, path } = any(objects);
    const members = membersOf(kind);
    if (!members.length)
        continue;
    const [name, how, types, names] = any(members);
    if (leftOut.test(name))
        continue;
    const given = how === "Get" && !types ? [] : [...types].filter(type => type === type.toLowerCase() || number(2)).map((type, n) => argument(type.toLowerCase(), names[n]));
    const call = path + "." + name + (how === "Put" ? " = " : "") + (given.length || how === "Method" ? "(" + given.map(told) + ")" : "");
    print(i + " " + call);
    const begin = Date.now();
    try {
        if (how === "Put")
            object[name] = given[0];
        else
            keep(how === "Get" && !types ? object[name] : object[name](...given), "#" + i);
    } catch (error) {
        if (!error.message)
            faults.push(call + " fails without a word");
    }
    if (Date.now() - begin > longest && !/^(Export|Save)/.test(name))
        faults.push(call + " takes " + (Date.now() - begin) + " ms");
}
print(faults.length + " faults\n" + faults.join("\n"));
if (faults.length)
    throw new Error("members that don't answer");
