/*
 * Checks the comparison of presentations in two forms: a full report of what differs, and a plain
 * yes or no. For the report, two equal decks are built, one is changed through the model, and the
 * text from differences must match exactly, each line being a path, a tab and both values. The
 * IsSame functions are asked about pages, themes and text styles, where pages may differ a little
 * and still be the same. One test builds a tree of nodes by hand to check how values are written
 * out.
 */
#include "vyn/io/compare/comparers.h"
#include "vyn/io/compare/same_pages.h"

#include "core/drawing/color.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/text/text_ids.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master_design.h"

#include <gtest/gtest.h>

#include <QTextStream>

namespace {

// A presentation with one slide on its own layout and master, and with show settings from the
// start, so that a case can change one of their values. Two fresh ones must give an empty report,
// which the cases that change nothing check.
struct Deck : TestPresentation {
    Deck()
    {
        addSlide(addLayout(addMaster()));
        zbase::tv_stdptr<ISlideShowSettings> settings;
        document->createSlideShowSettings(settings.put());
    }
    ISlide *slide() { return document->slides()->item(0); }
};

}

TEST(Compare, namesTheOneValueThatDiffers)
{
    const struct {
        void (*change)(Deck &);
        const char *report;
    } cases[] = {
        { [](Deck &) {}, "" },
        { [](Deck &d) { d->pageSetup()->setFirstSlideNumber(7); }, "pres\\pageSetup\\firstSlideNumber\t(1->7)\n" },
        { [](Deck &d) {
             zbase::tv_stdptr<ISlideShowSettings> settings;
             d->getSlideShowSettings(settings.put());
             settings->SetPointerColor(drawing::Color(drawing::Color::Accent1));
         },
            "pres\\slideShowSettings\\pointerColor\t(a:srgbClr val=\"0\"->a:schemeClr val=\"accent1\")\n" },
        { [](Deck &d) {
             zbase::tv_stdptr<ICommentAuthors> authors;
             d->getCommentAuthors(authors.put());
             authors->FindOrAdd(u"Ann", u"A");
         },
            "pres\\commentAuthors\\itemCount\t(0->1)\n" },
        { [](Deck &d) { d.addSlide(d.addLayout(d.addMaster())); }, "pres\\slideCount\t(1->2)\npres\\designCount\t(1->2)\n" },
    };
    for (const auto &c : cases) {
        Deck one, other;
        c.change(other);
        const QString report = differences(one.document.get(), other.document.get());
        EXPECT_EQ(c.report, report.toStdString());
        // The changed deck against itself: what both sides have must not be reported, however
        // unusual it is.
        EXPECT_EQ(QString(), differences(other.document.get(), other.document.get()));
    }
}

TEST(Compare, namesTheLookOfAShapeThatDiffers)
{
    // Reports use units of their own. An offset of 127000 appears as 200, a 635th of it, and 30
    // degrees as 1800000, which is 60000 for each. A new shape already has 1 as its locks, and
    // LockMove adds 16 to make 17.
    const struct {
        void (*change)(VynIndividualShape *);
        const char *report;
    } cases[] = {
        { [](VynIndividualShape *) {}, "" },
        { [](VynIndividualShape *shape) { shape->setNameValue(QStringLiteral("Other")); }, "pres\\slide\\cSld\\spTree\\Shape\\nvSpPr\\cNvPr\\hasname\t(false->true)\n" },
        { [](VynIndividualShape *shape) { shape->setOffset({ 127000, 0 }); }, "pres\\slide\\cSld\\spTree\\Shape\\ShapeProp\\Transform2D\\Offset\\X\t(0.000000->200.000000)\n" },
        { [](VynIndividualShape *shape) { shape->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000))); }, "pres\\slide\\cSld\\spTree\\Shape\\ShapeProp\\hasFill\t(false->true)\n" },
        { [](VynIndividualShape *shape) { shape->setLock(drawing::LockMove, true); }, "pres\\slide\\cSld\\spTree\\Shape\\nvSpPr\\cNvPr\\locks\t(1->17)\n" },
        { [](VynIndividualShape *shape) {
             zbase::tv_stdptr<IKTags> tags;
             shape->GetTags(tags.put(), true);
             tags->setValue(QStringLiteral("KIND"), QStringLiteral("logo"));
         },
            "pres\\slide\\cSld\\spTree\\Shape\\hastags\t(false->true)\n" },
        { [](VynIndividualShape *shape) { shape->setRotation(drawing::Angle::fromDegree(30)); }, "pres\\slide\\cSld\\spTree\\Shape\\ShapeProp\\Transform2D\\Attribute\\Rotation\t(0->1800000)\n" },
    };
    for (const auto &c : cases) {
        Deck one, other;
        {
            TestStep step(one), more(other);
            LayoutCreator::CreateShape(one.slide());
            // Only the second shape is changed, so the new value stands to the right of the arrow.
            // The block ends both steps before the decks are compared.
            c.change(LayoutCreator::CreateShape(other.slide()));
        }
        EXPECT_EQ(c.report, differences(one.document.get(), other.document.get()).toStdString());
    }
}

TEST(Compare, reportsEachValueOnALineOfItsOwn)
{
    KCmpDiffNode root(QStringLiteral("pres")), slide(QStringLiteral("slide"));
    // Equal values must not make their parent differ, or branches without content would reach the
    // report.
    slide.addIfDiffers(compareInt(5, 5, QStringLiteral("same")));
    EXPECT_FALSE(slide.differs);
    // All bits are set, so a report that took it for a signed number would show -1.
    slide.addIfDiffers(compareUInt(0, ~0U, QStringLiteral("id")));
    // Null against empty text is told as presence, hence hasname and not name in the report.
    slide.addIfDiffers(compareWString(QString(), QLatin1String(""), QStringLiteral("name")));
    // Line breaks inside come out as visible escapes, which keeps a value on one line; the newline
    // and space at the end are dropped.
    slide.addIfDiffers(compareWString(QStringLiteral("a\r\nb\n "), QStringLiteral("A"), QStringLiteral("text")));
    // Half a unit at 720 counts as equal, so near is missing from the expected text.
    slide.addIfDiffers(compareDouble(720, 720.5, QStringLiteral("near")));
    root.addIfDiffers(slide);
    QString report;
    QTextStream out(&report);
    writeDiffReport(root, out);
    EXPECT_EQ(QStringLiteral("pres\\slide\\id\t(0->4294967295)\npres\\slide\\hasname\t(false->true)\npres\\slide\\text\t(a\\r\\nb->A)\n"), report);
}

TEST(Compare, pagesThatLookAlikeAreTheSame)
{
    using Shape = VynIndividualShape;
    const auto gradient = [](double end) {
        drawing::Fill fill(drawing::FillGradient);
        fill.setStops({ { drawing::Color::fromRgb(0), 0 }, { drawing::Color::fromRgb(0xFF), end } });
        return fill;
    };
    const auto lineOf = [](const drawing::Fill &fill) {
        drawing::Outline line;
        line.setFill(fill);
        return line;
    };
    // Cases on both sides of a limit: an offset of 100 is overlooked and 200 is not, and a
    // gradient stop may move by 0.0005 but not by 0.002. Names don't count, and an outline with no
    // fill equals none. Some lambdas capture gradient and lineOf, which plain function pointers
    // could not hold.
    const struct {
        std::function<void(Shape *)> first, second;
        bool same;
    } cases[] = {
        { [](Shape *) {}, [](Shape *shape) { shape->setNameValue(QStringLiteral("Other")); }, true },
        { [](Shape *) {}, [](Shape *shape) { shape->setOffset({ 100, 0 }); }, true },
        { [](Shape *) {}, [](Shape *shape) { shape->setOffset({ 200, 0 }); }, false },
        { [](Shape *) {}, [](Shape *shape) { shape->setRotation(drawing::Angle::fromDegree(30)); }, false },
        { [&](Shape *shape) { shape->setFill(gradient(0.5)); }, [&](Shape *shape) { shape->setFill(gradient(0.5005)); }, true },
        { [&](Shape *shape) { shape->setFill(gradient(0.5)); }, [&](Shape *shape) { shape->setFill(gradient(0.502)); }, false },
        { [](Shape *) {}, [&](Shape *shape) { shape->setOutline(lineOf(drawing::Fill::No)); }, true },
        { [](Shape *) {}, [&](Shape *shape) { shape->setOutline(lineOf(drawing::Fill(drawing::Color::fromRgb(0)))); }, false },
    };
    for (const auto &c : cases) {
        Deck one, other;
        {
            TestStep step(one), more(other);
            c.first(LayoutCreator::CreateShape(one.slide()));
            c.second(LayoutCreator::CreateShape(other.slide()));
        }
        // A failure prints the index of its case, as the line alone would not tell which one it
        // was.
        EXPECT_EQ(c.same, IsSamePageData(one.slide(), other.slide())) << (&c - cases);
    }
}

TEST(Compare, themesAreTheSameUntilAColourChanges)
{
    const auto themeOf = [](unsigned accent) {
        zbase::tv_stdptr<ITheme> theme;
        theme.attach(zbase::KComObject<drawing::ThemeImpl>::create());
        auto *colors = new drawing::ThemeColorScheme;
        colors->setColor(drawing::Color::Accent1, drawing::Color::fromRgb(accent));
        theme->setColorScheme(colors, nullptr);
        return theme;
    };
    // The two themes are separate objects, so only their values can make them equal. The
    // temporaries live until the end of the whole expression, which keeps the bare pointers valid
    // during the call.
    EXPECT_TRUE(IsSameTheme(themeOf(0x123456).get(), themeOf(0x123456).get()));
    EXPECT_FALSE(IsSameTheme(themeOf(0x123456).get(), themeOf(0x654321).get()));
    EXPECT_FALSE(IsSameTheme(themeOf(0x123456).get(), nullptr));
}

TEST(Compare, textStylesAreComparedByTheirKind)
{
    Deck one, other;
    zbase::tv_stdptr<IKTextStyles> first, second;
    one->designs()->masterItem(0)->design()->getDesignTextStyles(first.put());
    other->designs()->masterItem(0)->design()->getDesignTextStyles(second.put());
    EXPECT_TRUE(IsSameTextStyles(first.get(), second.get(), TextTypeTitle));
    {
        TestStep step(other);
        second->SetIndent(TextTypeTitle, 0, 100, 0);
    }
    EXPECT_FALSE(IsSameTextStyles(first.get(), second.get(), TextTypeTitle));
    // The indent was set for titles only, so body text of the same two objects must still be
    // equal.
    EXPECT_TRUE(IsSameTextStyles(first.get(), second.get(), TextTypeBody));
}
