#include "vyn/interaction/outline/outline.h"

#include "core/store/trans_guard.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/model/document/presentation.h"

#include <gtest/gtest.h>

namespace {

/// The outline is written as "Title|-text|--deeper", with a slash before each further slide.
struct OutlineTest : testing::Test {
    OutlineTest()
        : presentation(program.addPresentation())
        , outline(presentation->coreDocument())
    {
        type("One|-a|--b|-c/Two|-d/Three");
    }
    void type(const QString &wanted)
    {
        KTransToolGuard step(&presentation->undo(), u"type");
        Outline::Place at = outline.replace({ 0, 0 }, outline.end(), QString());
        bool firstSlide = true;
        for (const QString &slide : wanted.split('/')) {
            if (!firstSlide) {
                at = outline.end();
                while (outline.paragraphs()[size_t(at.paragraph)].level)
                    at = outline.goOn(at);
                // Breaking a title that has text would take that along.
                at = outline.paragraphs()[size_t(at.paragraph)].text.isEmpty() ? at : outline.breakParagraph(at);
            }
            firstSlide = false;
            bool isTitle = true, isFirstText = true;
            for (QString line : slide.split('|')) {
                if (!isTitle)
                    at = isFirstText ? outline.goOn(at) : outline.breakParagraph(at);
                isFirstText = isTitle;
                int level = 0;
                for (; line.startsWith('-'); ++level)
                    line.remove(0, 1);
                at = outline.replace(at, at, line);
                while (!isTitle && outline.paragraphs()[size_t(at.paragraph)].level != level)
                    at = outline.indent(at.paragraph, at.paragraph,
                        outline.paragraphs()[size_t(at.paragraph)].level < level ? 1 : -1, at);
                isTitle = false;
            }
        }
        step.done = 1;
    }
    QString text()
    {
        outline.read();
        QString all;
        for (const Outline::Paragraph &paragraph : outline.paragraphs()) {
            if (!all.isEmpty())
                all += paragraph.startsSlide() ? '/' : '|';
            all += QString(paragraph.level, '-') + paragraph.text;
        }
        return all;
    }
    /// The place of a letter; "a+" is behind it.
    Outline::Place place(const QString &letter)
    {
        const auto &all = outline.paragraphs();
        for (size_t i = 0; i < all.size(); ++i) {
            const int at = all[i].text.indexOf(letter.at(0));
            if (at >= 0)
                return { int(i), at + letter.size() - 1 };
        }
        return outline.end();
    }

    TestProgram program;
    KVPresentation *presentation;
    Outline outline;
};

}

TEST_F(OutlineTest, changesGoToTheSlidesAndBackInOneStep)
{
    using Place = Outline::Place;
    const QString start = "One|-a|--b|-c/Two|-d/Three";
    ASSERT_EQ(start, text());
    const auto replace = [this](const char *from, const char *to, const char *with) {
        return [=] { return outline.replace(place(from), place(to), with); };
    };
    const struct {
        const char *what;
        std::function<Place()> change;
        const char *result;
        const char *caret; ///< the paragraph and the offset in it
    } cases[] = {
        { "typing", replace("b", "b+", "xyz"), "One|-a|--xyz|-c/Two|-d/Three", "2 3" },
        { "joining paragraphs", replace("a+", "b", ""), "One|-ab|-c/Two|-d/Three", "1 1" },
        { "text joins its title", replace("e+", "a", ""), "Onea|--b|-c/Two|-d/Three", "0 3" },
        { "a title joins the slide before", replace("c+", "T", ""), "One|-a|--b|-cTwo|-d/Three", "3 1" },
        { "over several slides", replace("n", "h+", "-"), "O-ree", "0 2" },
        { "a whole slide", [this] { return outline.replace(place("T"), { 6, 0 }, QString()); }, "One|-a|--b|-c/Three", "4 0" },
        { "the first slide", replace("O", "T", "+"), "+Two|-d/Three", "0 1" },
        { "an empty body goes", replace("d", "d+", ""), "One|-a|--b|-c/Two|-/Three", "5 0" },
        { "enter in a text", [this] { return outline.breakParagraph(place("b+")); }, "One|-a|--b|--|-c/Two|-d/Three", "3 0" },
        { "enter in a title", [this] { return outline.breakParagraph(place("n")); }, "O/ne|-a|--b|-c/Two|-d/Three", "1 0" },
        { "enter before a title", [this] { return outline.breakParagraph(place("T")); }, "One|-a|--b|-c//Two|-d/Three", "5 0" },
        { "deeper", [this] { return outline.indent(1, 3, 1, { 2, 1 }); }, "One|--a|---b|--c/Two|-d/Three", "2 1" },
        { "a title becomes text", [this] { return outline.indent(4, 4, 1, { 4, 0 }); }, "One|-a|--b|-c|-Two|-d/Three", "4 0" },
        { "a new title becomes the first text",
            [this] { return outline.breakParagraph(outline.end()), outline.indent(7, 7, 1, { 7, 0 }); },
            "One|-a|--b|-c/Two|-d/Three|-", "7 0" },
        { "a new title becomes the last text",
            [this] { return outline.breakParagraph(place("T")), outline.indent(4, 4, 1, { 4, 0 }); },
            "One|-a|--b|-c|-/Two|-d/Three", "4 0" },
        { "text becomes a title", [this] { return outline.indent(1, 1, -1, { 1, 1 }); }, "One/a|--b|-c/Two|-d/Three", "1 1" },
        { "pasting", [this] { return outline.paste(place("c"), place("c+"), "p\nq"); }, "One|-a|--b|-p|-q/Two|-d/Three", "4 1" },
    };
    for (const auto &c : cases) {
        Place caret;
        {
            KTransToolGuard step(&presentation->undo(), u"change");
            caret = c.change();
            step.done = 1;
        }
        EXPECT_EQ(c.result, text()) << c.what;
        EXPECT_EQ(QString(c.caret), QStringLiteral("%1 %2").arg(caret.paragraph).arg(caret.offset)) << c.what;
        presentation->undo().Undo(0, 1);
        outline.read();
        outline.caretMoved({ 0, 0 });
        ASSERT_EQ(start, text()) << c.what;
    }
    EXPECT_EQ(7, outline.goOn(outline.end()).paragraph);
    EXPECT_EQ(start + "|-", text());
    EXPECT_TRUE(outline.caretMoved({ 0, 0 }));
    EXPECT_EQ(start, text()) << "an empty text is seen while the caret stands in it";
    EXPECT_FALSE(outline.canIndent(0, 0, 1)) << "there is no slide before the first";
    EXPECT_FALSE(outline.canIndent(0, 1, -1));
}
