// What is kept of texts and tables while they change is what a fresh copy finds.
let seed = 7;
const chance = count => (seed = (seed * 1103515245 + 12345) & 0x7fffffff) % count;
const slide = Application.Presentations.Add(0).Slides.Add(1, 12);

const text = slide.Shapes.AddTextbox(1, 10, 10, 600, 400).TextFrame.TextRange, fresh = slide.Shapes.AddTextbox(1, 10, 10, 600, 400).TextFrame.TextRange;
text.Text = Array.from({ length: 60 }, (x, i) => i % 7 ? 'word' + i + (i % 5 ? '' : '.') : '\r').join(' ');
const pieces = ['', 'x', ' ', '\r', 'two words', '. New', '\r\r', "don't ", '  a\rb ', '你好'];
for (let i = 0; i < 200; ++i) {
    text.Characters(1 + chance(text.Length), 1 + chance(5)).Text = pieces[chance(pieces.length)];
    fresh.Text = '';
    fresh.Text = text.Text;
    for (const unit of ['Words', 'Sentences', 'Paragraphs']) {
        const count = fresh[unit]().Count, at = 1 + chance(count);
        same([text[unit]().Count, text[unit](at).Start - text.Start + 1, text[unit](at).Text].join(), [count, fresh[unit](at).Start, fresh[unit](at).Text].join(), unit + ' after change ' + i);
    }
}

const frame = slide.Shapes.AddTable(8, 6, 0, 0, 500, 200), table = frame.Table;
table.Cell(2, 2).Merge(table.Cell(4, 3));
table.Cell(6, 1).Merge(table.Cell(6, 4));
for (let i = 0; i < 40; ++i) {
    table.Cell(1 + chance(8), 1 + chance(6)).Shape.TextFrame.TextRange.Text = 'word '.repeat(chance(14));
    const copy = frame.Duplicate()(1), heights = rows => [1, 2, 3, 4, 5, 6, 7, 8].map(row => Math.round(rows(row).Height)).join();
    same(heights(table.Rows), heights(copy.Table.Rows), 'rows after change ' + i);
    copy.Delete();
}
