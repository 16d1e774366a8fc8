/*
 * Checks the reader with small documents held as literals, often by flattening one to a string and
 * comparing that with the expected line. walk goes down recursively over one shared reader, and
 * walked gives it a fresh reader and reports failure. Other tests drive the reader by hand:
 * readRoot comes first, next then steps to an element, and calls such as fragment, whole or string
 * speak of the element reached. The last test reads back what the writer made.
 */
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"

#include <gtest/gtest.h>

#include <QTextCodec>
#include <QXmlStreamReader>

using namespace xml::literals;

namespace {

constexpr char kDrawing[] = "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"";

/// Names, values and texts of all elements, as the loops of a codec would meet them.
void walk(xml::Reader &reader, QString &out)
{
    // Loop and recursion share one reader, so the inner call has to use up the children of the
    // current element before this loop steps on. An element v='1' named a without children comes
    // out as "a=1( ) ".
    for (xml::Children child(reader); child.next();) {
        out += QString::fromLatin1(reader.localName().data(), int(reader.localName().size()));
        out += reader.has("v"_x) ? "=" + reader.string("v"_x) : QString();
        // Text elements are not descended into: text() takes up the content, and an element inside
        // it, like the i in the third case below, leaves no trace in the output.
        if (reader.name() == "t"_x) {
            out += "'" + reader.text() + "' ";
            continue;
        }
        out += "( ";
        walk(reader, out);
        out += ") ";
    }
}

QString walked(const QByteArray &document, bool *failed = nullptr)
{
    xml::Reader reader(document);
    QString out;
    if (reader.readRoot())
        walk(reader, out);
    if (failed)
        *failed = reader.failed();
    // Runs of white space become one blank and the ends are trimmed, so "b\r\nc" is expected as "b
    // c" and no expected line needs the blank that walk leaves at its end.
    return out.simplified();
}

}

TEST(XmlReader, readsWhatFilesHold)
{
    // The UTF-16 row needs its length of 32 given, because every second byte after the mark is
    // zero and a plain literal would end at the first of them.
    const struct { QByteArray document; QString walked;
    } cases[] = {
        { "<r><a v='1'/><b><c/></b></r>", "a=1( ) b( c( ) )" },
        { "\xEF\xBB\xBF<?xml version='1.0'?><!-- < --><r>\n <x:a xmlns:x='u' v = \"&lt;&#65;&#x1F600;&amp;\"></x:a "
          "></r>",
            QString::fromUtf8("a=<A\xF0\x9F\x98\x80&( )") },
        { "<r><t> a<![CDATA[<&amp;>]]>b<i>not this</i>\r\nc</t></r>", "t' a<&amp;>b c'" },
        { "<!DOCTYPE r [<!ENTITY e 'x'>]><r><t>&e;&unknown &amp;</t></r>", "t'&e;&unknown &'" },
        { "<?xml version='1.0' encoding='windows-1252'?><r><t>\xE4</t></r>", QString::fromUtf8("t'\xC3\xA4'") },
        { QByteArray("\xFF\xFE<\0r\0>\0<\0t\0>\0\xE4\0<\0/\0t\0>\0<\0/\0r\0>\0", 32),
            QString::fromUtf8("t'\xC3\xA4'") },
    };
    for (const auto &c : cases) {
        bool failed;
        EXPECT_EQ(c.walked.toStdString(), walked(c.document, &failed).toStdString());
        EXPECT_FALSE(failed) << c.document.constData();
    }
}

TEST(XmlReader, brokenDocumentsEndAndKeepWhatCameBefore)
{
    const QByteArray whole =
        "<?xml version='1.0'?><!--c--><r><a v='1'/><t>x&amp;y</t><![CDATA[z]]><b w=\"2\"><c/></b></r>";
    for (int length = 0; length < whole.size(); ++length) {
        bool failed;
        const QString seen = walked(whole.left(length), &failed);
        // The root's start tag begins at 29, so cuts up to 30 bytes may pass without failure; from
        // 31 on, where "<r" is there, each cut has to be reported.
        EXPECT_TRUE(failed || length < whole.indexOf("<r>") + 2) << length;
        // The first child must show up exactly when the closing bracket of its tag is within the
        // piece, neither a byte earlier nor later.
        EXPECT_EQ(length > whole.indexOf("/><t>") + 1, seen.startsWith("a=1( )")) << length;
        xml::Reader root(whole.left(length));
        EXPECT_TRUE(!root.readRoot() || root.whole().empty()) << length;
    }
    // Nothing is expected of the results. These only have to come to an end without a crash.
    for (const char *broken :
        { "<r><a></b></r>", "<r><a v=1/></r>", "<r></r", "<", "", "<r><a v='1'", "</r>", "<r><></r>" })
        walked(broken);
}

TEST(XmlReader, namesWithoutEndAreCutAndDataIsNot)
{
    const QByteArray endless(1000000, 'w');
    xml::Reader reader("<r name='" + endless + "' val='" + endless + "'/>");
    ASSERT_TRUE(reader.readRoot());
    EXPECT_LT(reader.string("name"_x).size(), 100000);
    EXPECT_EQ(endless.size(), reader.string("val"_x).size());
}

TEST(XmlReader, deepNestingEndsEarlyInsteadOfOverflowing)
{
    const int depth = 1000000;
    const QByteArray document =
        "<r>" + QByteArray("<g>").repeated(depth) + QByteArray("</g>").repeated(depth) + "<t>after</t></r>";
    const QString seen = walked(document);
    // Each level adds five characters, "g( " and ") ", so fewer than 600 of the million levels may
    // be entered. The limit also guards the stack of walk, which recurses once per level.
    EXPECT_LT(seen.size(), 3000);
    EXPECT_TRUE(seen.endsWith("t'after'"));
}

TEST(XmlReader, namespacesByTheThousandEndEarly)
{
    QByteArray document = "<r><t>before</t><g";
    // The prefix of the elements that follow is none of these, so looking each one up among all
    // declarations would take 100000 times 100000 comparisons.
    for (int i = 0; i < 100000; ++i)
        document += " xmlns:n" + QByteArray::number(i) + "='urn:x'";
    bool failed = false;
    const QString seen = walked(document + ">" + QByteArray("<a:b/>").repeated(100000) + "</g></r>", &failed);
    EXPECT_TRUE(failed);
    EXPECT_TRUE(seen.contains("t'before'")) << seen.left(100).toStdString();
}

TEST(XmlReader, alternateContentGivesTheChoiceThatIsKnown)
{
    const QByteArray document = "<r xmlns:mc='http://schemas.openxmlformats.org/markup-compatibility/2006'"
        " xmlns:p14='http://schemas.microsoft.com/office/powerpoint/2010/main' xmlns:new='urn:new'>"
        "<mc:AlternateContent><mc:Choice Requires='new'><a/></mc:Choice><mc:Choice Requires='p14'><b/><c/></mc:Choice>"
        "<mc:Fallback><d/></mc:Fallback></mc:AlternateContent>"
        "<mc:AlternateContent><mc:Choice Requires='p14 new'><e/></mc:Choice><mc:Fallback><f><g/></f></mc:Fallback>"
        "</mc:AlternateContent><h/></r>";
    // In the first block "new" is bound to a name the reader doesn't know, so the p14 choice gives
    // b and c. In the second both prefixes are required and one is unknown, which leaves the
    // fallback with f.
    EXPECT_EQ("b( ) c( ) f( g( ) ) h( )", walked(document).toStdString());

    xml::Reader reader(document);
    ASSERT_TRUE(reader.readRoot());
    xml::Children child(reader);
    // The three steps lead to b, c and f, so alternate() now speaks of the second block, and after
    // the next step to h of none.
    ASSERT_TRUE(child.next() && child.next() && child.next());
    xml::Reader kept(child.alternate());
    ASSERT_TRUE(kept.readRoot());
    EXPECT_EQ("AlternateContent"_x, kept.name());
    EXPECT_TRUE(child.alternate().contains("xmlns:new=\"urn:new\"")) << "the choice's condition names this prefix";
    ASSERT_TRUE(child.next());
    EXPECT_EQ("h"_x, reader.name());
    EXPECT_TRUE(child.alternate().isNull());
}

TEST(XmlReader, elementsEndWhereTheyDo)
{
    for (const char *element : { "<a>x</a>", "<a><b/><a>in</a>out</a>", "<a><ab>1</ab></a >", "<a><!--</a>--></a>", "<a/>" }) {
        xml::Reader reader(QByteArray("<r>") + element + "<a>next</a></r>");
        // The Children object is gone after this line, yet the reader stays on the element it
        // stepped to.
        ASSERT_TRUE(reader.readRoot() && xml::Children(reader).next());
        EXPECT_EQ(element, std::string(reader.whole()));
    }
}

TEST(XmlReader, takesElementsOutOfTheirAlternatives)
{
    const QByteArray root = "<r xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">";
    xml::Reader reader(root + "<mc:AlternateContent xmlns:x=\"urn:x\" xmlns:y=\"urn:y\"><mc:Choice Requires=\"x\"><a/></mc:Choice><mc:Fallback><b x:k=\"1\">"
        "<mc:AlternateContent><mc:Choice Requires=\"y\"><c/></mc:Choice><mc:Fallback><d>words</d></mc:Fallback></mc:AlternateContent></b>"
        "</mc:Fallback></mc:AlternateContent><e/></r>");
    ASSERT_TRUE(reader.readRoot());
    // The declaration of x moves to b, whose attribute uses it. That of y goes, since nothing that
    // is left needs it.
    EXPECT_EQ(root + "<b xmlns:x=\"urn:x\" x:k=\"1\"><d>words</d></b><e/></r>", reader.withoutAlternatives());
}

// Other programs refused slides that held it without saying that it may be left out.
TEST(XmlReader, leavesOutWhatOthersMay)
{
    const QByteArray spaces = " xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" xmlns:n=\"urn:n\" xmlns:m=\"urn:m\"";
    xml::Reader reader("<r" + spaces + " mc:Ignorable=\"n m\"><a n:x=\"1\" y=\"2\"/><n:b>1</n:b><c m:z=\"3\"><![CDATA[<&]]><n:d/></c></r>");
    ASSERT_TRUE(reader.readRoot());
    // Attributes are cut out without the blank before them, hence the two blanks in front of y.
    // The character data section comes back as escaped text.
    EXPECT_EQ("<r" + spaces + " ><a  y=\"2\"/><c >&lt;&amp;</c></r>", reader.withoutAlternatives());

    xml::Reader forms("<mc:AlternateContent" + spaces + " mc:Ignorable=\"n m\"><mc:Choice Requires=\"m\"><m:a n:x=\"1\"><m:b/></m:a></mc:Choice></mc:AlternateContent>");
    // A new Children starts from where the reader stands, so two in a row go down two levels: to
    // the choice and then to m:a.
    ASSERT_TRUE(forms.readRoot() && xml::Children(forms).next() && xml::Children(forms).next());
    EXPECT_EQ("<m:a xmlns:n=\"urn:n\" xmlns:m=\"urn:m\" ><m:b/></m:a>", forms.withoutAlternatives()) << "whoever takes this choice knows them";
}

// Shapes went with all behind them where a remark held the end of an element.
TEST(XmlReader, plainDocumentsHoldNothingButElements)
{
    const QString odd = QStringLiteral("<?xml version='1.0' encoding='UTF-16'?><!DOCTYPE r><r><!-- </a> --><a>1<![CDATA[</a>&]]></a><?x </a> ?></r>");
    const QByteArray plain = "<!DOCTYPE r><r><a>1&lt;/a&gt;&amp;</a></r>", usual = "<?xml version='1.0'?><r>\xC3\xA9</r>";
    EXPECT_EQ(plain, xml::plainDocument(QTextCodec::codecForName("UTF-16")->fromUnicode(odd)));
    EXPECT_EQ(plain, xml::plainDocument(QString(odd).replace("16", "8").toUtf8()));
    // Two pointers are compared here, not two texts: a document with nothing to take out must come
    // back with the same buffer.
    EXPECT_EQ(usual.constData(), xml::plainDocument(usual).constData()) << "nothing is copied";
    EXPECT_EQ("<r>good", xml::plainDocument("<r>good<!-- never ends"));
}

TEST(XmlReader, fragmentsStandAlone)
{
    const QByteArray document = QByteArray("<r xmlns='urn:d' xmlns:o='urn:o' xmlns:b='urn:b' ") + kDrawing
        + "><a:ext uri='{1}'><b:x b:v='1'><y/></b:x><o:z xmlns:o='urn:inner'/></a:ext><next/></r>";
    xml::Reader reader(document);
    ASSERT_TRUE(reader.readRoot());
    xml::Children child(reader);
    ASSERT_TRUE(child.next());
    const QByteArray fragment = reader.fragment();
    EXPECT_TRUE(fragment.contains("xmlns:b=\"urn:b\"") && fragment.contains("xmlns=\"urn:d\"")) << fragment.constData();
    EXPECT_FALSE(fragment.contains("urn:o\"")) << "declared within, not needed from outside";
    // Taking a fragment must not move the reader, or the loop would miss the sibling.
    ASSERT_TRUE(child.next());
    EXPECT_EQ("next"_x, reader.name());

    xml::Reader again(fragment);
    ASSERT_TRUE(again.readRoot());
    // This holds only if the declaration of the prefix a was carried over from the root of the
    // first document.
    EXPECT_EQ(xml::Ns::Drawing, again.ns());
    EXPECT_EQ("x( y( ) ) z( )", walked(fragment).toStdString());

    xml::Reader odder("<r><x xmlns:q=''><q:y/></x></r>");
    ASSERT_TRUE(odder.readRoot());
    xml::Children refused(odder);
    ASSERT_TRUE(refused.next());
    EXPECT_TRUE(odder.fragment().isEmpty());

    xml::Reader newer("<r xmlns:m='http://schemas.openxmlformats.org/markup-compatibility/2006' xmlns:n='urn:n' m:Ignorable='n'><x><n:y/></x><z/></r>");
    ASSERT_TRUE(newer.readRoot());
    xml::Children known(newer);
    ASSERT_TRUE(known.next());
    const QByteArray kept = newer.fragment();
    EXPECT_TRUE(kept.contains("xmlns:ignorable0=\"urn:n\"")) << "others may still leave it out";
    xml::Reader later(kept);
    ASSERT_TRUE(later.readRoot());
    // A fragment of a fragment has to be the same bytes, so that repeated reading and keeping
    // doesn't make it grow.
    EXPECT_EQ(kept, later.fragment());
    ASSERT_TRUE(known.next());
    EXPECT_FALSE(newer.fragment().contains("ignorable"));

    // Charts went that had such marks on a page with others.
    xml::Reader marked("<r xmlns:m='http://schemas.openxmlformats.org/markup-compatibility/2006' xmlns:n='urn:n' m:Ignorable='n'><x xmlns:o='urn:o' m:Ignorable='o' n:a='1' o:b='2'/></r>");
    ASSERT_TRUE(marked.readRoot() && xml::Children(marked).next());
    // Three attributes were cut out and each left its blank, which makes the three before the end
    // of the tag.
    EXPECT_TRUE(marked.fragment().endsWith(" xmlns:o='urn:o'   />"));

    xml::Reader careless("<r><n:x m:v='1'><n:y/></n:x></r>");
    ASSERT_TRUE(careless.readRoot());
    xml::Children odd(careless);
    ASSERT_TRUE(odd.next());
    QXmlStreamReader others(careless.fragment());
    // atEnd() is also true after an error, so the loop ends either way and the check below
    // decides.
    while (!others.atEnd())
        others.readNext();
    EXPECT_FALSE(others.hasError()) << others.errorString().toStdString();
}

TEST(XmlWriter, whatItWritesIsReadBack)
{
    const QString odd = QString::fromUtf8("<a> & \"b\"\t\n\r \xF0\x9F\x98\x80") + QChar(1) + QChar(0xFFFF);
    xml::Writer writer;
    writer.start("r");
    writer.empty("a").attribute("v", odd).attribute("n", -5).attribute("b", true);
    writer.start("t").text(odd);
    const QByteArray document = writer.finish();
    xml::Reader reader(document);
    ASSERT_TRUE(reader.readRoot());
    xml::Children child(reader);
    ASSERT_TRUE(child.next());
    // The last two characters, U+0001 and U+FFFF, have no form in XML and are dropped by the
    // writer. The rest must survive in attribute and text alike.
    const QString kept = odd.left(odd.size() - 2);
    EXPECT_EQ(kept, reader.string("v"_x));
    EXPECT_EQ(-5, reader.integer("n"_x));
    EXPECT_TRUE(reader.boolean("b"_x));
    ASSERT_TRUE(child.next());
    EXPECT_EQ(kept, reader.text());
    EXPECT_FALSE(child.next());
    EXPECT_FALSE(reader.failed());
}
