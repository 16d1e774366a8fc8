/*
 * Feeds handmade documents to readOutlineFile and compares the lines that come back: plain and
 * rich text, binary Word files, and zipped Word and OpenDocument packages. Raw bytes go through
 * linesOf into a temporary file and then to the reader; read and looksOf flatten the result to one
 * string, so that a whole document is checked by one comparison. Tests that build a package must
 * finish its writer before anything is read, and close a file that is read by its path. Some
 * inputs are torn or repeat themselves, to show that reading ends and its result stays small.
 */
#include "vyn/io/import/outline_file.h"

#include "core/base/compound_file.h"
#include "core/base/memory.h"
#include "core/markup/package.h"
#include "core/markup/zip_archive.h"

#include <QBuffer>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// Gives the level, then # with style and number for a numbered line, a space, and the letters; a
// bar ends the line. Point 2 of list style 9 is "1#9:2 text|". A written number has a negative
// numbering and so shows as nothing but its letters.
static std::string looksOf(const std::vector<OutlineLine> &lines)
{
    QString all;
    for (const OutlineLine &line : lines) {
        all += QString::number(line.level) + (line.numbering < 0 ? QString() : QStringLiteral("#%1:%2").arg(line.numbering).arg(line.number)) + ' ';
        for (int i = 0; i < line.text.size(); ++i) {
            // The mark is picked by the value of Look: 1 struck, 2 raised, 3 lowered. A new or
            // moved value in the enum needs its mark at the same place in this string. Each letter
            // has its own mark, so a struck "a b" becomes "-a- -b".
            if (line.lookAt(i) != OutlineLine::Plain)
                all += QLatin1Char(" -^_"[line.lookAt(i)]);
            all += line.text[i];
        }
        all += '|';
    }
    return all.toStdString();
}

// The name has no ending, so the kind of document must be found from the bytes. The file is closed
// first, as the reader opens it anew by name and must not miss what is still buffered.
static std::vector<OutlineLine> linesOf(const QByteArray &bytes)
{
    QTemporaryDir folder;
    QFile file(folder.filePath("outline"));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    return readOutlineFile(file.fileName());
}

// Level and text stand together without a gap: a note "1 note" comes out as "-11 note". Looks and
// numbering are lost here.
static QString read(const QByteArray &bytes)
{
    QString result;
    for (const OutlineLine &line : linesOf(bytes))
        result += QString::number(line.level) + line.text + '|';
    return result;
}

TEST(OutlineFile, LinesAndHeadings)
{
    // Half a million characters without a tab or line break, for which nothing is wanted. It has a
    // variable of its own because the table below keeps just a pointer into it.
    const QByteArray endless = QByteArray("word ").repeated(100000);
    // Inputs are C strings, so no case can contain a zero byte. In plain text the first line is a
    // title even with a tab before it, while a later line with one tab is level 1. In rich text,
    // uc2 makes the two question marks after u8364 a replacement to be skipped. An empty "Slide
    // 2:" keeps its label as title, whereas "Slide 1:" gives way to the line below it.
    const struct {
        const char *file, *outline;
    } cases[] = {
        { "\tA\r\n\t\t\tdeep\n\n\tcaf\xE9\nB", "0A|1deep|1caf\xC3\xA9|0B|" },
        { "\xEF\xBB\xBF\xC3\xA4", "0\xC3\xA4|" },
        { "\xD6\xD0\xCE\xC4\xB1\xEA\xCC\xE2\xB2\xE2\xCA\xD4\xC4\xDA\xC8\xDD", "0中文标题测试内容|" },
        { "a picture, or what is left of one\x01\x02", "" },
        { endless.constData(), "" },
        { "{\\rtf1\\ansicpg1251{\\fonttbl{\\f0 Arial;}}{\\stylesheet{\\s0 Normal;}{\\s1\\b heading 1;}{\\s2 Heading "
          "2;}}"
          "\\pard\\s1 \\'c0\\{\\b b\\}\\par\\pard plain\\par{\\*\\x no}\\pard\\s2 \\uc2\\u8364??{\\b 5} \\emdash\\par}",
            "0\xD0\x90{b}|1plain|1\xE2\x82\xAC"
            "5 \xE2\x80\x94|" },
        { "{\\rtf1 one\\par two}", "0one|0two|" },
        // No heading is of the first level; one was skipped.
        { "{\\rtf1\\pard\\outlinelevel1 A\\par\\pard a\\par\\pard\\outlinelevel1 B\\par\\pard\\outlinelevel3 c\\par\\pard\\outlinelevel3 d\\par}", "0A|1a|0B|1c|1d|" },
        { "Slide 1:\r\nTitle\r\n\r\na\tb\r\n\r\nSlide 2:\r\n\r\nSlide 3:\r\nEnd", "0Title|1a b|0Slide 2|0End|" },
        { "", "" },
        { "{\\rtf1\\bin99999999 {{{\\'", "" },
    };
    for (const auto &one : cases)
        EXPECT_EQ(read(one.file), QString::fromUtf8(one.outline));
}

/// As Word wrote them until 2003: formats stand elsewhere than the letters that they are for.
TEST(OutlineFile, HeadingsOfOldFiles)
{
    // Writes 16-bit words, low byte first, and fills with zeros up to their end if the array is
    // too short. A 32-bit value takes two words, the low one first: "Text, 0" is 512. Offsets may
    // be odd, and what is already there is overwritten.
    const auto put = [](QByteArray &bytes, int at, std::initializer_list<int> words) {
        bytes.append(QByteArray(std::max(0, at + int(words.size()) * 2 - bytes.size()), 0));
        for (const int word : words) {
            bytes[at++] = char(word);
            bytes[at++] = char(word >> 8);
        }
    };
    // Text, Formats and TableOf are offsets in the document stream, the others in the table
    // stream, where parts must not overlap: the styles at its start take 8 + 3 * 16 + 26 = 82
    // bytes and so fit before Pieces at 96.
    constexpr int Text = 512, Formats = 1024, TableOf = 154, Pieces = 96, Pages = 128, Lists = 160, UsedLists = 256;
    // 22 letters in three paragraphs. The last has a field: its instruction stands between 0x13
    // and 0x14, its result up to 0x15, and of these just the result "Two" is wanted.
    const QByteArray text = "One\rplain\r\x13 TOC \x14Two\x15\r";
    QByteArray document(Formats + 1024, 0), table;
    put(document, 0, { 0xA5EC, 193 });
    put(document, 76, { text.size() });
    // Pairs of offset and length, eight bytes each, that point into the table stream: 1 for
    // styles, 12 for formats of letters, 13 for those of paragraphs, 33 for pieces, 73 and 74 for
    // lists and their uses.
    put(document, TableOf + 1 * 8, { 0, 0, Pieces });
    put(document, TableOf + 12 * 8, { Pages + 12, 0, 12 });
    put(document, TableOf + 13 * 8, { Pages, 0, 12 });
    put(document, TableOf + 33 * 8, { Pieces, 0, 21 });
    put(document, TableOf + 73 * 8, { Lists, 0, 30, 0, UsedLists, 0, 32 });
    document.replace(Text, text.size(), text);
    // Three paragraphs; the styles of the first and the last are headings.
    put(document, Formats, { Text, 0, Text + 4, 0, Text + 10, 0, Text + text.size(), 0 });
    // After four bounds of four bytes come entries of 13 bytes, whose first byte is the place of
    // the format in the page, in words. For i = 2, byte 16 + 26 = 42 holds 108, so the format is
    // at byte 216: a size of 2, then style 2.
    for (int i = 0; i < 3; ++i) {
        document[Formats + 16 + i * 13] = char(100 + i * 4);
        put(document, Formats + (100 + i * 4) * 2, { 2 | (i << 8) });
    }
    // Must follow the loop, as it replaces the format of the second paragraph. Its eight bytes
    // from 208 end just where the third format begins, at 216.
    put(document, Formats + 104 * 2, { 4 | 1 << 8, 0x0B00, 0x0146, 0 }); // the only list
    // The last byte of a page of 512 counts its entries.
    document[Formats + 511] = 3;
    // Somebody deleted the second word, but for its last letters.
    put(document, Formats + 512, { Text, 0, Text + 4, 0, Text + 6, 0, Text + text.size(), 0, 100 << 8 });
    // The second run, bytes 516 to 518 with "pl", points to word 100, which is byte 200 of its
    // page. The property there marks it as deleted, so "ain" is left.
    put(document, Formats + 512 + 200, { 3, 0x0108 });
    document[Formats + 1023] = 3;
    put(table, 0, { 6, 4, 10, 0 }); // styles: heading 1, two of people, and what the latter is based on, which says its level
    // A style is known by its place in this order. The third is based on 3, which is appended
    // after it, so a base can come later than what is built on it.
    for (const auto &[builtin, base] : { std::pair { 1, 0 }, { 0xFFE, 0 }, { 0xFFE, 3 } })
        put(table, table.size(), { 14, builtin, base << 4, 0, 0, 0, 1, 'x' });
    // 0xFFF in the upper twelve bits means no base. The property 0x2640 sets the outline level to
    // 1, counted from zero, and "Two" gets it through the base of its style.
    put(table, table.size(), { 23, 0xFFE, 0xFFF1, 0, 0, 0, 1, 'x', 0, 5, 3, 0x2640, 1 });
    put(table, Pieces, { 2 });
    // Starts at an odd offset, over the upper byte of the word before. The bit 0x40000000 means
    // one byte per letter and a doubled offset, so 1024 stands for 512. Mark, length and content
    // are 1 + 4 + 16 = 21 bytes, as named above.
    put(table, Pieces + 1, { 16, 0, 0, 0, text.size(), 0, 0, Text * 2, 0x4000, 0 });
    // Pages count in units of 512 bytes: 2 has the formats of paragraphs, 3 those of letters, in
    // the order that entries 13 and 12 expect.
    for (const int page : { 0, 1 })
        put(table, Pages + page * 12, { Text, 0, Text + text.size(), 0, Formats / 512 + page, 0 });
    put(table, Lists, { 1, 5 }); // one level: letters with a bracket
    put(table, Lists + 2 + 26, { 1 });
    // The level stands behind the 30 bytes named above for the list. It would start at 3.
    put(table, Lists + 30, { 3, 0, 4 });
    put(table, Lists + 30 + 28, { 2, 0, ')' });
    // Refers to the list by its identifier 5 and sets a new start, so the paragraph gets 7 and not
    // 3.
    put(table, UsedLists, { 1, 0, 5, 0, 0, 0, 0, 0, 1, 0, 0xFFFF, 0xFFFF, 7, 0, 0x10, 0 }); // begins with the seventh
    StorageEntry root;
    root.isStorage = true;
    for (const auto &[name, bytes] : { std::pair { "WordDocument", document }, { "0Table", table } }) {
        const auto stream = std::make_shared<StorageEntry>();
        stream->name = QString::fromLatin1(name);
        stream->data = shareBlock(gblFromBytes(bytes));
        root.insert(stream);
    }
    EXPECT_EQ(looksOf(linesOf(writeCompoundFile(root))), "0 One|1#9:7 ain|1 Two|");
    // Others name the same letters thousands of times.
    constexpr int Many = 4000, Again = 1024;
    // The bounds alternate between 0 and 22, so every other piece runs backwards and 2000 forward
    // ones name the same 22 letters, 44000 in sum. The limit below is 8 * 2048 = 16384.
    put(document, TableOf + 33 * 8, { Again, 0, 5 + 4 * (Many + 1) + 8 * Many });
    put(table, Again, { 2 });
    put(table, Again + 1, { 4 * (Many + 1) + 8 * Many, 0 });
    for (int i = 0; i < Many; ++i) {
        put(table, Again + 5 + i * 4, { i % 2 ? text.size() : 0, 0 });
        put(table, Again + 5 + (Many + 1) * 4 + i * 8, { 0, Text * 2, 0x4000, 0 });
    }
    root.find("WordDocument")->data = shareBlock(gblFromBytes(document));
    root.find("0Table")->data = shareBlock(gblFromBytes(table));
    EXPECT_LT(read(writeCompoundFile(root)).size(), 8 * document.size());
    // The cuts leave nothing, half a header, the text without formats, and part of the first page
    // of formats, while the table stream still points to all of it. The call just has to return.
    for (const int size : { 0, 100, 600, 1100 }) { // torn ones end, too
        root.find("WordDocument")->data = shareBlock(gblFromBytes(document.left(size)));
        read(writeCompoundFile(root));
    }
}

TEST(OutlineFile, HeadingsOfPackages)
{
    const QByteArray start = " xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main'>";
    // The tab between the words is wanted as a space: "One !".
    const auto paragraph = [](const QByteArray &style, const QByteArray &text) -> QByteArray {
        return "<w:p><w:pPr><w:pStyle w:val='" + style + "'/></w:pPr><w:r><w:t>" + text
            + "</w:t></w:r><w:r><w:tab/><w:t>!</w:t></w:r></w:p>";
    };
    // A slide has all texts below its headings or, when they are too many, none.
    for (const bool isLong : { false, true }) {
        QTemporaryDir folder;
        QFile file(folder.filePath("a.docx"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        opc::PackageWriter writer(&file);
        writer.add("word/styles.xml", "text/xml",
            QByteArray("<w:styles") + start
                + "<w:style w:styleId='a1'><w:name w:val='heading 1'/></w:style><w:style w:styleId='a2'><w:name "
                  "w:val='heading 2'/></w:style></w:styles>");
        writer.add("word/document.xml", "text/xml",
            QByteArray("<w:document") + start + "<w:body>" + paragraph("a1", "One") + paragraph("", "more")
                + paragraph("a2", "Two") + paragraph("", QByteArray(isLong ? 1200 : 200, 'x')) + "<w:tbl><w:tr><w:tc>" + paragraph("", "Flour") + "</w:tc><w:tc>"
                + paragraph("", "250 g") + "</w:tc></w:tr></w:tbl></w:body></w:document>");
        ASSERT_TRUE(writer.finish());
        file.close();
        const auto lines = readOutlineFile(folder.filePath("a.docx"));
        // With the long paragraph, even the short "more" below the other title goes to the notes;
        // headings keep their levels.
        const auto text = [isLong](int level) { return isLong ? OutlineLine::Notes : level; };
        const struct {
            int level;
            const char *text;
        } wanted[] = { { 0, "One !" }, { text(1), "more !" }, { 1, "Two !" }, { text(2), "xxx" }, { text(2), "Flour ! 250 g !" } };
        // Ends the test on a wrong count, since the loop uses the number of lines to index wanted.
        ASSERT_EQ(lines.size(), std::size(wanted));
        for (size_t i = 0; i < lines.size(); ++i) {
            EXPECT_EQ(lines[i].level, wanted[i].level) << i;
            EXPECT_TRUE(lines[i].text.startsWith(wanted[i].text)) << i;
        }
    }
}

// Their texts came as body text, or each as a slide of its own.
TEST(OutlineFile, headingsMayHaveStylesOfTheirOwn)
{
    // The format goes into the style Own of the second paragraph. A level in the style itself wins
    // over that of its base, and 9 means body text, so the third case is no heading though its
    // base is one.
    const struct {
        const char *format, *wanted;
    } cases[] = {
        { "<w:pPr><w:outlineLvl w:val='0'/></w:pPr>", "0One|0own|" },
        { "<w:basedOn w:val='Heading1'/>", "0One|0own|" },
        { "<w:basedOn w:val='Heading1'/><w:pPr><w:outlineLvl w:val='9'/></w:pPr>", "0One|1own|" }, // that of a table of contents
        { "<w:basedOn w:val='Title'/>", "0One|1own|" },
    };
    const QByteArray space = " xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main'>";
    for (const auto &each : cases) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        opc::PackageWriter writer(&file);
        writer.add("word/styles.xml", "text/xml", "<w:styles" + space + "<w:style w:styleId='Title'><w:name w:val='Title'/></w:style>"
            "<w:style w:styleId='Heading1'><w:name w:val='heading 1'/><w:pPr><w:outlineLvl w:val='0'/></w:pPr></w:style>"
            "<w:style w:styleId='Own'><w:name w:val='Own'/>" + each.format + "</w:style></w:styles>");
        writer.add("word/document.xml", "text/xml", "<w:document" + space + "<w:body><w:p><w:pPr><w:pStyle w:val='Heading1'/></w:pPr><w:r><w:t>One</w:t></w:r></w:p>"
            "<w:p><w:pPr><w:pStyle w:val='Own'/></w:pPr><w:r><w:t>own</w:t></w:r></w:p></w:body></w:document>");
        ASSERT_TRUE(writer.finish());
        EXPECT_EQ(each.wanted, read(file.data())) << each.format;
    }
}

TEST(OutlineFile, notesComeOnceHoweverOftenTheyAreNamed)
{
    // Named twice in the text and once by the note itself, which would never end if each reference
    // were followed.
    const QByteArray space = " xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main'>", mark = "<w:r><w:footnoteReference w:id='1'/></w:r>";
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&file);
    writer.add("word/footnotes.xml", "text/xml", "<w:footnotes" + space + "<w:footnote w:id='1'><w:p><w:r><w:t>note</w:t><w:footnoteReference w:id='1'/></w:r></w:p></w:footnote></w:footnotes>");
    writer.add("word/document.xml", "text/xml", "<w:document" + space + "<w:body><w:p><w:r><w:t>text</w:t></w:r>" + mark + mark + "</w:p></w:body></w:document>");
    ASSERT_TRUE(writer.finish());
    EXPECT_EQ(1, read(file.data()).count("note"));
}

TEST(OutlineFile, WordsAndPointsSayTheSame)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a.docx"), openPath = folder.filePath("a.odt"), richPath = folder.filePath("a.rtf");
    QFile file(path), openFile(openPath), richFile(richPath);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && openFile.open(QIODevice::WriteOnly) && richFile.open(QIODevice::WriteOnly));
    opc::PackageWriter writer(&file);
    const auto point = [](int level, const char *text) {
        return QStringLiteral("<w:p><w:pPr><w:numPr><w:ilvl w:val='%1'/><w:numId w:val='7'/></w:numPr></w:pPr><w:r><w:t>%2</w:t></w:r></w:p>").arg(level).arg(text);
    };
    const QString space = QStringLiteral(" xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main' xmlns:m='http://schemas.openxmlformats.org/officeDocument/2006/math'>");
    const QString heading = QStringLiteral("<w:p><w:pPr><w:outlineLvl w:val='0'/></w:pPr><w:r><w:t>T</w:t></w:r></w:p>");
    // An override beats the list it refers to, so y starts at 5. The third level fits no ready
    // style and is written into the letters: "2.e.1" is made of x at 2, y at the fifth letter and
    // its own 1.
    writer.add("word/numbering.xml", "text/xml", ("<w:numbering" + space + "<w:abstractNum w:abstractNumId='0'><w:lvl w:ilvl='0'><w:start w:val='2'/>"
        "<w:numFmt w:val='decimal'/><w:lvlText w:val='%1.'/></w:lvl><w:lvl w:ilvl='1'><w:numFmt w:val='lowerLetter'/><w:lvlText w:val='%2)'/></w:lvl>"
        "<w:lvl w:ilvl='2'><w:numFmt w:val='decimal'/><w:lvlText w:val='%1.%2.%3'/></w:lvl>"
        "</w:abstractNum><w:num w:numId='7'><w:abstractNumId w:val='0'/><w:lvlOverride w:ilvl='1'><w:startOverride w:val='5'/></w:lvlOverride></w:num></w:numbering>").toUtf8());
    // S names a list without a level, which means the first; z goes on from x at 2 across the
    // heading and gets 3.
    writer.add("word/styles.xml", "text/xml", ("<w:styles" + space + "<w:style w:styleId='S'><w:pPr><w:numPr><w:numId w:val='7'/></w:numPr></w:pPr></w:style>"
        "<w:style w:styleId='H'><w:rPr><w:vanish/></w:rPr></w:style></w:styles>").toUtf8());
    // The text box leaves its paragraph whole and comes after it, at level 1 + 3 = 4, without a
    // number as the list defines no such level. Footnotes are counted, so the one with id 2 shows
    // as 1.
    writer.add("word/document.xml", "text/xml", ("<w:document" + space + "<w:body>" + heading + "<w:p><w:r><w:rPr><w:strike/></w:rPr><w:t>a b</w:t><w:br/><w:tab/><w:t>c</w:t><w:br w:type='page'/></w:r>"
        "<w:r><w:rPr><w:vanish/></w:rPr><w:t>hidden</w:t></w:r><w:r><w:rPr><w:rStyle w:val='H'/></w:rPr><w:t>hidden</w:t></w:r><w:r><w:sym w:font='Symbol' w:char='F06D'/></w:r>"
        "<w:r><w:t> 10</w:t></w:r><w:r><w:rPr><w:vertAlign w:val='superscript'/></w:rPr><w:t>6</w:t></w:r><w:moveTo><w:r><w:noBreakHyphen/><w:t>5</w:t></w:r></w:moveTo>"
        "<m:oMath><m:sSup><m:e><m:r><m:t>c</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup></m:oMath></w:p>"
        + "<w:p><w:pPr><w:pStyle w:val='H'/></w:pPr><w:r><w:t>hidden</w:t></w:r></w:p>" + point(0, "x") + point(1, "y") + point(2, "w") + heading
        + "<w:p><w:pPr><w:pStyle w:val='S'/></w:pPr><w:r><w:t>z</w:t></w:r></w:p><w:p><w:r><w:t>o</w:t><w:pict><w:txbxContent>" + point(3, "box") + "</w:txbxContent></w:pict><w:t>ut</w:t><w:footnoteReference w:id='2'/></w:r></w:p></w:body></w:document>").toUtf8());
    writer.add("word/footnotes.xml", "text/xml", ("<w:footnotes" + space + "<w:footnote w:id='2'><w:p><w:r><w:footnoteRef/><w:t>note</w:t></w:r></w:p></w:footnote></w:footnotes>").toUtf8());
    ASSERT_TRUE(writer.finish());
    opc::KZipWriter package(&openFile);
    QBuffer content;
    // The namespaces o and s are made up, so the styles must be found by local names. The item
    // sets x to 4; y shows two levels and starts at 3, hence "d.3". The second list names no style
    // and gets no numbers.
    content.setData("<o:x xmlns:o='o' xmlns:text='urn:oasis:names:tc:opendocument:xmlns:text:1.0' xmlns:s='s'><s:style s:name='A'><s:text-properties "
        "s:text-line-through-style='solid'/></s:style><s:style s:name='B'><s:text-properties s:text-position='-33% 58%'/></s:style><s:style s:name='C'><s:text-properties s:font-name='Symbol'/></s:style>"
        "<s:style s:name='D'><s:text-properties text:display='none'/></s:style>"
        "<text:list-style s:name='L'><text:list-level-style-number text:level='1' s:num-format='a' s:num-suffix=')'/>"
        "<text:list-level-style-number text:level='2' s:num-format='1' text:display-levels='2' text:start-value='3'/></text:list-style><text:h>T</text:h>"
        "<text:list text:style-name='L'><text:list-item text:start-value='4'><text:p>x</text:p><text:list><text:list-item><text:p>y</text:p></text:list-item></text:list></text:list-item></text:list>"
        "<text:list><text:p text:style-name='C'>m<text:span text:style-name='D'>hidden</text:span></text:p><text:p><text:span text:style-name='A'>a</text:span>b<text:span text:style-name='B'>c</text:span></text:p><text:list><text:p>d</text:p></text:list></text:list>"
        "<text:p>o<s:box><text:p>box</text:p></s:box>ut</text:p></o:x>");
    ASSERT_TRUE(content.open(QIODevice::ReadOnly));
    package.store("content.xml", &content);
    ASSERT_TRUE(package.finish());
    // Here the number comes ready in listtext and is taken over as letters, with ilvl1 giving
    // level 2. The SYMBOL field counts once, without its result m. Of the two spaces after line,
    // the first ends the control word and the second is text.
    richFile.write("{\\rtf1{\\fonttbl{\\f1\\fcharset2 Wingdings;}}\\pard\\outlinelevel0 T\\par\\pard\\plain {\\strike a}\\line  10{\\super 6}{\\f1\\'e0}"
        "{\\field{\\*\\fldinst SYMBOL 109 \\\\f \"Symbol\" \\\\s 11}{\\fldrslt m}}{\\super\\chftn{\\footnote\\pard\\plain\\chftn note}}\\par{\\listtext 1.1.\\tab}\\ilvl1 z\\par\\pard\\trowd\\intbl x\\cell y\\cell\\row}");
    for (QFile *one : { &file, &openFile, &richFile })
        one->close();
    EXPECT_EQ("0 T|1 -a- -b\v\t-c μ 10^6‑5c^2|1#3:2 x|2#9:5 y|3 2.e.1 w|0 T|1#3:3 z|1 out^1|4 box|-1 ^1note|", looksOf(readOutlineFile(path)));
    EXPECT_EQ("0 T|1#9:4 x|2 d.3 y|1 μ|1 -ab_c|2 d|1 out|1 box|", looksOf(readOutlineFile(openPath)));
    EXPECT_EQ("0 T|1 -a\v 10^6→μ^1|-1 1note|2 1.1. z|1 x y|", looksOf(readOutlineFile(richPath)));
}

TEST(OutlineFile, HiddenPartsOfOpenDocumentsStayHidden)
{
    QTemporaryDir folder;
    QFile file(folder.filePath("a.odt"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    opc::KZipWriter writer(&file);
    const QByteArray start = "<o:x xmlns:o='o' xmlns:text='urn:oasis:names:tc:opendocument:xmlns:text:1.0' xmlns:s='s'>";
    QBuffer styles, content;
    // P3 is hidden here, but content.xml defines it again without a parent, and that one counts:
    // "e" is shown. P1 there is hidden by way of Answer, so parents are looked up across both
    // parts.
    styles.setData(start + "<s:style s:name='Answer'><s:text-properties text:display='none'/></s:style><s:style s:name='P3' s:parent-style-name='Answer'/></o:x>");
    // A hidden-paragraph element hides all of its paragraph, even from within a span and with "se"
    // already read. A section with a condition is shown unless is-hidden says otherwise.
    content.setData(start + "<s:style s:name='P1' s:parent-style-name='Answer'/><s:style s:name='P2' s:parent-style-name='Answer'><s:text-properties text:display='true'/></s:style><s:style s:name='P3'/>"
        "<text:h>Quiz</text:h><text:section text:display='none'><text:p>secret</text:p></text:section>"
        "<text:section text:display='condition' text:is-hidden='true'><text:h>secret</text:h></text:section><text:section text:display='condition'><text:p>a</text:p></text:section>"
        "<text:p>b<text:hidden-text text:is-hidden='true'>secret</text:hidden-text><text:hidden-text text:is-hidden='false'>c</text:hidden-text></text:p>"
        "<text:p>se<text:span><text:hidden-paragraph text:is-hidden='true'/>cr</text:span>et</text:p><text:p text:style-name='P1'>secret</text:p><text:p text:style-name='P2'>d</text:p><text:p text:style-name='P3'>e</text:p></o:x>");
    ASSERT_TRUE(styles.open(QIODevice::ReadOnly) && content.open(QIODevice::ReadOnly));
    writer.store("styles.xml", &styles);
    writer.store("content.xml", &content);
    ASSERT_TRUE(writer.finish());
    file.close();
    EXPECT_EQ("0 Quiz|1 a|1 bc|1 d|1 e|", looksOf(readOutlineFile(file.fileName())));
}

TEST(OutlineFile, HeadingsOfOpenDocuments)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a.odt");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    opc::KZipWriter writer(&file);
    QBuffer content;
    // What stands before the first heading becomes a note below that title, not ahead of it. A tab
    // at the start of a line is kept, and the cells of a row are joined by spaces into one line.
    content.setData("<o:x xmlns:o='o' xmlns:text='urn:oasis:names:tc:opendocument:xmlns:text:1.0' xmlns:table='t'><text:p>before</text:p>"
        "<text:h text:outline-level='1'>Br<text:span>ea</text:span>d</text:h><text:p>Mix<text:line-break/><text:s text:c='2'/>it<text:note><text:note-citation>1</text:note-citation><text:p>note</text:p></text:note> well</text:p><text:p><text:tab/>verse</text:p>"
        "<table:table-row><text:p>Flour</text:p><text:p>250<text:s/>g</text:p></table:table-row></o:x>");
    ASSERT_TRUE(content.open(QIODevice::ReadOnly));
    writer.store("content.xml", &content);
    ASSERT_TRUE(writer.finish());
    file.close();
    QString result;
    for (const OutlineLine &line : readOutlineFile(path))
        result += QString::number(line.level) + line.text + '|';
    EXPECT_EQ(result, "0Bread|-1before|1Mix\v  it1 well|-11 note|1\tverse|1Flour 250 g|");
}
