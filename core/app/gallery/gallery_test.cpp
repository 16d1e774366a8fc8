/*
 * Checks galleries, colour lists, gradient stops, number fields and popups by driving real widgets
 * with made-up key and mouse events. sendEvent() delivers at once, so most effects can be checked
 * on the next line; where layout or timers matter, the tests run the event loop themselves. Many
 * steps build on one another: tables run in order, and a row may rely on what the row before left
 * behind.
 */
#include "core/app/gallery/color_combo.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/ribbon/menu.h"
#include "core/app/speech/speech_for_tests.h"
#include "core/app/widgets/widgets.h"
#include "core/runtime/dirs.h"
#include "core/runtime/text_table.h"
#include "core/runtime/typed_number.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QTimer>
#include <QToolButton>

namespace {

// A model that makes a given number of items without text or icon and counts how often it was
// asked. It clears before it fills, so a second call replaces the items instead of doubling them.
struct Items : KGalleryAbstractModel {
    int prepared = 0, wanted;
    explicit Items(int count)
        : KGalleryAbstractModel(nullptr, nullptr)
        , wanted(count)
    {
    }
    bool prepareItems() override
    {
        ++prepared;
        clear();
        for (int i = 0; i < wanted; ++i)
            addElement(new KxStaticGalleryModelItem(this, QString::number(i)));
        return true;
    }
};

struct Colors : KxColorModel {
    Colors()
        : KxColorModel(nullptr, nullptr)
    {
    }
    int modelType() const override { return Fill; }
    using KxColorModel::_transformExtraClrs;
};

/// Three colours that somebody chose, the newest first.
struct OwnColors : zbase::KFakeUnknown<IExtraColors> {
    // The grey level equals the index that was asked for, so a test can tell from a colour which
    // call to Item() made it.
    int Count() override { return 3; }
    HRESULT Add(const QColor &) override { return E_NOTIMPL; }
    QColor Item(int index) override { return QColor(index, index, index); }
};

void press(QWidget *widget, int key)
{
    // Goes straight to the widget, so it needs no focus and no active window.
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
    QCoreApplication::sendEvent(widget, &event);
}

}

TEST(Gallery, peopleHearTheItemWithTheKeys)
{
    Items model(4);
    model.fetchItems();
    // Two neighbours share a name, to show that moving between them is still spoken. The last one
    // has no text, so spokenName() falls back to the detail set below.
    const char *names[] = { "Blank", "Title & 3 charts", "Title & 3 charts", "" };
    for (int i = 0; i < 4; ++i)
        model.element(i)->setText(names[i]);
    model.element(3)->setDetail("Orange");
    QWidget window;
    KGalleryView view(&model, {}, &window);
    window.show();
    Heard heard;
    view.setFocus();
    // Takes away what the focus itself caused, so the first step compares just its own words.
    heard.take();
    const std::pair<int, const char *> steps[] = { { Qt::Key_Home, "Blank" }, { Qt::Key_Right, names[1] }, { Qt::Key_Right, names[2] }, { Qt::Key_Right, "Orange" }, { Qt::Key_Home, "Blank" } };
    for (const auto &[key, name] : steps) {
        press(&view, key);
        EXPECT_EQ(QString(name), heard.take()) << key;
    }
}

TEST(Gallery, keysWalkOverTheItemsThatCanBeChosen)
{
    Items model(7);
    model.setColumns(3);
    KGalleryView view(&model, {}, nullptr);
    view.resize(view.sizeHint());
    view.show();
    // The test makes no items itself: the view must have fetched them by now, or element(1) would
    // be null.
    model.element(1)->setEnabled(false);
    int clicked = -1;
    QObject::connect(&model, &KGalleryAbstractModel::indexClicked, [&](int index) { clicked = index; });
    // Seven items in three columns make the rows 0 to 2, 3 to 5, and 6. From nowhere, Right goes
    // to 0; the next Right skips the disabled 1 and lands on 2; Down adds a row and gives 5; End
    // and Home go to 6 and 0.
    const struct {
        int key, hovered;
    } steps[] = { { Qt::Key_Right, 0 }, { Qt::Key_Right, 2 }, { Qt::Key_Down, 5 }, { Qt::Key_End, 6 }, { Qt::Key_Home, 0 } };
    for (const auto &step : steps) {
        press(&view, step.key);
        EXPECT_EQ(step.hovered, model.hoveredIndex()) << step.key;
    }
    press(&view, Qt::Key_Return);
    EXPECT_EQ(0, clicked);
    EXPECT_EQ(1, model.prepared) << "items are made once";
    // Neighbours in the list must not overlap, whether they share a row or stand at a row's end
    // and the next one's start.
    for (int i = 1; i < 7; ++i)
        EXPECT_FALSE(view.itemRect(i).intersects(view.itemRect(i - 1))) << i;
}

TEST(Gallery, keysStayInSightInLongLists)
{
    // Sixty rows are far more than 150 pixels can show, so End and Home have to scroll.
    Items model(60);
    model.setColumns(1);
    KScrollGalleryView list(&model, KGalleryViewType(), nullptr);
    list.resize(200, 150);
    list.show();
    QCoreApplication::processEvents();
    auto *view = list.findChild<KGalleryView *>();
    for (const int key : { Qt::Key_End, Qt::Key_Up, Qt::Key_Home, Qt::Key_Down }) {
        press(view, key);
        const QRect item = view->itemRect(model.hoveredIndex());
        // The intersection equals the item's rectangle only if the item is wholly visible; a row
        // cut off at the edge gives a smaller one.
        EXPECT_EQ(item, item & view->visibleRegion().boundingRect()) << key;
    }
}

TEST(Gallery, readyGradientsAreMadeOfTheThemesColors)
{
    Colors model;
    model.fetchItems();
    int gradients = 0;
    for (int i = 0; i < model.count(); ++i) {
        const auto *item = qobject_cast<KxGradientFillItem *>(model.element(i));
        // Other kinds of items yield an empty list, so the inner loop passes over them.
        for (const drawing::GradientStop &stop : item ? item->toFill().stops() : drawing::GradientStops())
            EXPECT_EQ(drawing::Color::TypeScheme, stop.color.type()) << i;
        gradients += bool(item);
    }
    // Without this count the test would also pass if the model had no gradients at all.
    EXPECT_EQ(6, gradients);
}

TEST(Gallery, doubleClicksAreTwoClicksUnlessSomebodyKnowsThem)
{
    Items model(3);
    KGalleryView view(&model, {}, nullptr);
    view.resize(view.sizeHint());
    view.show();
    int clicks = 0, doubles = 0;
    QObject::connect(&model, &KGalleryAbstractModel::indexClicked, [&] { ++clicks; });
    const auto doubleClick = [&] {
        // The order in which Qt reports a double click: the second press arrives as
        // MouseButtonDblClick, and each press has its release.
        for (const auto type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease }) {
            QMouseEvent event(type, view.itemRect(1).center(), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(&view, &event);
        }
    };
    doubleClick();
    EXPECT_EQ(2, clicks);
    // From here on somebody listens, so the next double click adds one click and one double: the
    // clicks go from 2 to 3, not to 4.
    QObject::connect(&model, &KGalleryAbstractModel::indexDblClicked, [&] { ++doubles; });
    doubleClick();
    EXPECT_EQ(3, clicks);
    EXPECT_EQ(1, doubles);
}

TEST(Colors, openingTheChoiceAgainAddsNothing)
{
    Colors model;
    model.fetchItems();
    const int count = model.count();
    OwnColors own;
    // Two rounds stand for opening the list twice. If the first round's heading and two colours
    // stayed, there would be six more items instead of three.
    for (int i = 0; i < 2; ++i) {
        model.updateDynamicPart();
        model._transformExtraClrs(&own, 2);
    }
    ASSERT_EQ(count + 3, model.count()) << "a heading and two colours";
    // Grey level 1 shows that this colour came from Item(1).
    EXPECT_EQ(QColor(1, 1, 1), qobject_cast<KxColorItem *>(model.element(count))->getColor().toQColor()) << "the newest first";
    // The lookup has to work on the list as it is after the extra colours were put in.
    const int index = model.putIndexByThemeClr(KThemeColorItem(drawing::Color::Accent1, 0.0), false);
    const auto *item = qobject_cast<KxColorItem *>(model.element(index));
    ASSERT_NE(nullptr, item);
    EXPECT_EQ(drawing::Color::Accent1, item->getColor().getScheme());
}

TEST(GradientStops, theNewStopIsTheChosenOneWhenTheyComeBackSorted)
{
    KGradientStopsPanel panel;
    panel.refresh({ { KThemeColorItem(QColor("#E63946")), 0 }, { KThemeColorItem(QColor("#1D3557")), 1 } });
    auto *bar = panel.findChild<KGradientBar *>();
    // Adds the third stop. The button is found as the panel's first QToolButton, so another one
    // placed before it would change what is clicked.
    panel.findChild<QToolButton *>()->click();
    // Sends the stops through the drawing form and back. The new stop then stands between the
    // other two, and the bar has to find it there.
    panel.refresh(fromStops(toStops(panel.getStops())));
    ASSERT_EQ(3, panel.getStops().size());
    // Halfway between the stops at 0 and 1. The position is checked rather than the index, because
    // sorting may move the stop.
    EXPECT_EQ(0.5, panel.getStops().at(bar->current()).position);
}

TEST(GradientStops, colorAndBrightnessFollowEachOther)
{
    KGradientStopsPanel panel;
    panel.refresh({ { KThemeColorItem(drawing::Color::Accent1, 0.0), 0 }, { KThemeColorItem(QColor("#1D3557")), 1 } });
    auto *color = panel.findChild<KColorCombobox *>();
    // Picked by its place among the panel's number boxes; a new box before it would shift the
    // index.
    auto *brightness = panel.findChildren<KDoubleSpinBoxBase *>().at(1);
    KThemeColorItem lighter(drawing::Color::Accent2, 0.0);
    KGradientStopProxy::putBrightness(lighter, 0.4);
    color->setCurrentColor(lighter, true);
    // The box counts in per cent, so a brightness of 0.4 shows as 40 and the -25 below comes back
    // as -0.25.
    EXPECT_EQ(40, brightness->value());
    // Emitted by hand in place of typing, since setValue() isn't what a user does.
    Q_EMIT brightness->valueEdited(-25);
    EXPECT_NEAR(-0.25, KGradientStopProxy::brightnessOf(color->currentColor()), 0.01);
}

TEST(GradientStops, moveByAFewPixelsWhenTheyArePulledSlowly)
{
    KGradientStopsPanel panel;
    panel.refresh({ { KThemeColorItem(QColor("#E63946")), 0 }, { KThemeColorItem(QColor("#457B9D")), 0.5 }, { KThemeColorItem(QColor("#1D3557")), 1 } });
    auto *bar = panel.findChild<KGradientBar *>();
    // Fixes the width, as the expected positions below are worked out from it.
    bar->resize(212, 40);
    const auto pull = [bar](QPointF from, ulong time) {
        const QPointF to = from + QPointF(4, 0);
        QMouseEvent press(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton, {});
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QMouseEvent release(QEvent::MouseButtonRelease, to, Qt::LeftButton, Qt::NoButton, {});
        // The press keeps the timestamp 0, so this number is the time the button has been held.
        move.setTimestamp(time);
        for (QMouseEvent *event : { &press, &move, &release })
            QApplication::sendEvent(bar, event);
    };
    // The middle is at 106, so the press lands at 103, three pixels beside the stop but still on
    // it.
    const QPointF besideTheMiddle(bar->width() / 2 - 3, bar->height() - 5);
    // Four pixels within a millisecond are below Qt's usual drag distance and time, so the stop
    // must stay.
    pull(besideTheMiddle, 1);
    EXPECT_EQ(0.5, panel.getStops().at(1).position) << "a hand that trembles";
    pull(besideTheMiddle, 2 * ulong(QApplication::startDragTime()));
    // A shift of 0.02 for 4 pixels means a track of 200 of the 212 pixels. The stop moves by the
    // distance pulled; it doesn't jump to the pointer, which would give about 0.505.
    EXPECT_NEAR(0.52, panel.getStops().at(1).position, 0.005);
}

TEST(Colors, theBoxReportsWhatTheUserChose)
{
    KColorCombobox box;
    KThemeColorItem reported;
    int reports = 0;
    QObject::connect(&box, &KColorCombobox::currentColorChanged, [&](const KThemeColorItem &color) {
        reported = color;
        ++reports;
    });
    // The first call changes the colour but is told not to report. The second may report but
    // changes nothing, so there are still no reports.
    EXPECT_TRUE(box.setCurrentColor(QColor(Qt::red), false));
    EXPECT_FALSE(box.setCurrentColor(QColor(Qt::red), true)) << "the same";
    EXPECT_EQ(0, reports);
    KColorGroup *scheme = box.getSchemeColors();
    // The group counts its own items, while clickIndex() wants the place in the whole model;
    // indexOf() translates.
    box.model()->clickIndex(box.model()->indexOf(scheme->item(4)));
    EXPECT_EQ(1, reports);
    EXPECT_EQ(drawing::Color::Accent1, reported.getScheme());
    // Extra colours stay between the standard ones and the buttons.
    box.getExtraColors()->addColor(QColor(9, 9, 9), "Own");
    EXPECT_LT(box.model()->indexOf(box.getExtraColors()->item(0)), box.model()->indexOf(box.getMoreColor()->item(0)));
    EXPECT_GT(box.model()->indexOf(box.getExtraColors()->item(0)), box.model()->indexOf(box.getPaletteColors()->item(9)));
}

TEST(Colors, brightnessIsTheInverseOfItself)
{
    // Covers darker, unchanged and lighter. Each value must come back from the colour it was put
    // into.
    for (const double brightness : { -0.75, -0.25, 0.0, 0.4, 0.8 }) {
        drawing::Color color(drawing::Color::Accent2);
        KGradientStopProxy::putBrightness(color, brightness);
        EXPECT_NEAR(brightness, KGradientStopProxy::brightnessOf(color), 1e-9);
    }
}

TEST(Widgets, lengthsKeepTheirUnit)
{
    KUnitCtrl field;
    // The upper limits are one length in three units: 22 in is 22 × 72 = 1584 pt and 22 × 2.54 =
    // 55.88 cm.
    field.setUnits({ "pt, 1, 0, 1584, 1", "cm, 2, 0, 55.88, 0.1", "in, 2, 0, 22, 0.1" });
    field.setCurrentUnitName("cm");
    // The value is in points whatever unit is shown: 72 pt is one inch, hence 2.54 cm.
    field.setValue(72);
    EXPECT_EQ("2.54 cm", field.lineEdit()->text());
    // A bare number takes the current unit, so 5.08 means cm: 2 in, 144 pt. Pixels count 96 to the
    // inch, so 390 px is 390 × 0.75 = 292.5. 1000 cm is cut to the maximum, 1584, and the nonsense
    // after it leaves that value standing, so the last two rows must keep their order.
    const struct {
        const char *typed;
        double points;
    } cases[] = { { "5.08", 144 }, { "1 in", 72 }, { "2\"", 144 }, { "1.5 \u2033", 108 }, { "10mm", 28.3465 }, { "390 px", 292.5 }, { "1000 cm", 1584 }, { "nonsense", 1584 } };
    for (const auto &c : cases) {
        field.lineEdit()->setText(c.typed);
        // setText() resets the modified flag, which typing would have set.
        field.lineEdit()->setModified(true);
        Q_EMIT field.editingFinished();
        EXPECT_NEAR(c.points, field.value(), 0.01) << c.typed;
    }
    // With the translation installed, the unit is typed and shown in Chinese, while the value in
    // points is the same 144 as for 5.08 cm above.
    TextTable chinese(zrt::dirs::resources() + "/mui/zh_CN/texts.txt");
    QCoreApplication::installTranslator(&chinese);
    field.lineEdit()->setText(QStringLiteral("5.08厘米"));
    field.lineEdit()->setModified(true);
    Q_EMIT field.editingFinished();
    EXPECT_EQ(QStringLiteral("5.08 厘米"), field.lineEdit()->text());
    EXPECT_NEAR(144, field.value(), 0.01);
    // Later tests expect the untranslated texts.
    QCoreApplication::removeTranslator(&chinese);
}

TEST(Widgets, anEmptyNumberHasNoUnitAndComesBackWithIt)
{
    KDoubleSpinBoxBase box;
    box.setSuffix(" pt");
    box.setRange(0, 10);
    box.setValue(0);
    // In the second round the suffix is set while the box is already empty.
    for (int i = 0; i < 2; ++i) {
        box.setSuffix(" pt"); // as commands do whenever they change
        box.clear();
        box.show();
        EXPECT_EQ("", box.lineEdit()->text());
    }
    // The value was 0 before the box was cleared. Setting the same number again must still bring
    // the text back.
    box.setValue(0);
    EXPECT_EQ("0 pt", box.lineEdit()->text());
    box.clear();
    box.setSuffix(" mm"); // other units were chosen while nothing was selected
    box.setValue(1);
    EXPECT_EQ("1 mm", box.lineEdit()->text());
}

/// Over all that is there.
static void typeInto(KDoubleSpinBoxBase &box, const QString &text, int last = Qt::Key_Return)
{
    // The selection takes in the unit as well, so the first key replaces everything.
    box.lineEdit()->selectAll();
    // The carriage return added at the end stands for the closing key, which is Return unless the
    // caller asks for another, such as Escape.
    for (const QChar c : text + QLatin1Char('\r')) {
        const bool ends = c == QLatin1Char('\r');
        // The character's code doubles as the key code. That matches Qt's codes for digits but not
        // for small letters; the text of the event carries the character itself.
        QKeyEvent key(QEvent::KeyPress, ends ? last : c.unicode(), Qt::NoModifier, ends ? QString() : QString(c));
        QCoreApplication::sendEvent(&box, &key);
    }
}

TEST(Widgets, emptyNumbersTakeOtherUnits)
{
    KDoubleSpinBoxBase box;
    box.setSuffix(QStringLiteral(" in"));
    box.setRange(0, 50);
    box.clear(); // pictures of different heights are selected
    typeInto(box, QStringLiteral("30 mm"));
    // 30 mm is about 1.18 in: the typed unit is converted to the one the box had before it was
    // emptied.
    EXPECT_NEAR(30 / 25.4, box.value(), 0.01);
}

TEST(Widgets, emptyNumbersStayEmptyWhereNobodyCanReadWhatIsTyped)
{
    KDoubleSpinBoxBase box;
    box.setSuffix(QStringLiteral(" cm"));
    box.setRange(-50, 50);
    box.setValue(7);
    int edits = 0;
    QObject::connect(&box, &KDoubleSpinBoxBase::valueEdited, [&edits] { ++edits; });
    // The 7 comes last because edits is never reset: it has to be 0 after the first two and 1
    // after the third. It also equals the value from before clear(), and must count as an edit all
    // the same.
    for (const char *typed : { "-", ",", "7" }) {
        box.clear(); // shapes of different heights are selected, none of which may be 7 cm
        typeInto(box, QLatin1String(typed));
        const bool isNumber = *typed == '7';
        EXPECT_EQ(isNumber, edits == 1) << typed;
        EXPECT_EQ(isNumber ? "7 cm" : "", box.lineEdit()->text()) << typed;
    }
}

TEST(Widgets, numbersAreReadAsPeopleTypeThem)
{
    const struct {
        const char *language, *typed;
        double value;
        const char *shown;
    } cases[] = {
        { "en", "65", 59, "59 cm" }, // the nearest in the range
        { "en", "0.2", 0.5, "0.5 cm" },
        { "en", "12.5", 12.5, "12.5 cm" },
        { "en", "12,5", 12.5, "12.5 cm" },
        { "de", "10.5", 10.5, "10,5 cm" },
        { "de", "10,5", 10.5, "10,5 cm" },
        { "de", "12,5 mm", 1.25, "1,25 cm" },
        { "en", "1 in", 2.54, "2.54 cm" },
        { "en", "7 cm", 7, "7 cm" },
    };
    for (const auto &c : cases) {
        KDoubleSpinBoxBase box;
        box.setLocale(QLocale(QLatin1String(c.language)));
        box.setSuffix(QStringLiteral(" cm"));
        box.setRange(0.5, 59);
        // A start value that no row expects, so input that was ignored can't pass for a match.
        box.setValue(20);
        typeInto(box, QLatin1String(c.typed));
        EXPECT_EQ(c.value, box.value()) << c.language << c.typed;
        // The text follows the language of the box: 12,5 mm in German becomes 1,25 cm, with a
        // comma.
        EXPECT_EQ(c.shown, box.text().toStdString());
    }
    bool isNumber = true;
    // One digit after the comma can't be a group of thousands, so the comma is read as a decimal
    // sign even in English.
    EXPECT_EQ(84.1, typedNumber(QStringLiteral("84,1"), QLocale(QLocale::English), &isNumber));
    // Three digits after the comma do make a group, so this is a thousand.
    EXPECT_EQ(1000, typedNumber(QStringLiteral("1,000"), QLocale(QLocale::English), &isNumber));
    // Three digits again, but no group of thousands follows a lone 0, so this is a fraction.
    EXPECT_EQ(-0.125, typedNumber(QStringLiteral("-0,125"), QLocale(QLocale::English), &isNumber));
    EXPECT_TRUE(isNumber);
    // Two commas with single digits between them fit neither reading.
    typedNumber(QStringLiteral("1,2,3"), QLocale(QLocale::English), &isNumber);
    EXPECT_FALSE(isNumber);
    // Persian digits and the Arabic comma become the usual ones.
    EXPECT_EQ(QStringLiteral("1,2"), withUsualDigits(QStringLiteral("۱،۲")));
}

TEST(Widgets, aNumberTypedOverItsUnitCounts)
{
    KDoubleSpinBoxBase box;
    box.setSuffix(" cm");
    box.setValue(12.5);
    double edited = 0;
    QObject::connect(&box, &KDoubleSpinBoxBase::valueEdited, [&](double value) { edited = value; });
    // No unit is left in the text, so the 7 takes the suffix of the box.
    typeInto(box, QStringLiteral("7")); // over the unit, too, as after a triple click
    EXPECT_EQ(7, edited);
    EXPECT_EQ("7 cm", box.text());
    box.setSuffix(" in");
    typeInto(box, QStringLiteral("60 mm"));
    // 60 / 25.4 is 2.3622…; the box shows 2.36 but reports the full value.
    EXPECT_DOUBLE_EQ(60 / 25.4, edited) << "only what is shown is rounded";
    EXPECT_EQ("2.36 in", box.text());
    typeInto(box, QStringLiteral("9"), Qt::Key_Escape);
    // Leaving the field might still apply what was typed. After Escape neither the 9 nor any other
    // new value may be reported.
    QFocusEvent leave(QEvent::FocusOut);
    QCoreApplication::sendEvent(&box, &leave);
    EXPECT_DOUBLE_EQ(60 / 25.4, edited) << "Escape gave it up";
    EXPECT_EQ("2.36 in", box.text());
}

TEST(Widgets, clicksOnTheUnitMarkTheNumber)
{
    QWidget window;
    KUnitCtrl length(&window);
    KDoubleSpinBoxBase number(&window);
    number.setSuffix(QStringLiteral(" cm"));
    window.show();
    const auto check = [](auto &field) {
        const struct {
            double before;
            int clicks;
        } cases[] = { { 2, 2 }, { 2, 3 }, { 2.5, 2 }, { 2.5, 3 } };
        // Whole and broken numbers are both tried, because the mark has to reach across the
        // decimal sign too: all of 2.5 must go, not one side of it.
        for (const auto &[before, clicks] : cases) {
            field.setValue(before);
            QLineEdit *edit = field.lineEdit();
            QPoint unit(0, edit->height() / 2);
            // Walks right pixel by pixel until the cursor position is at the last letter of the
            // unit, so the test doesn't depend on the font.
            while (unit.x() < edit->width() && edit->cursorPositionAt(unit) < edit->text().size() - 1)
                unit.rx()++;
            for (int i = 1; i <= clicks; ++i) {
                // Qt sends a double click in place of the second press, and an ordinary press for
                // the third click.
                for (const QEvent::Type type : { i == 2 ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, QEvent::MouseMove, QEvent::MouseButtonRelease }) {
                    QMouseEvent event(type, unit, Qt::LeftButton, type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
                    QCoreApplication::sendEvent(edit, &event);
                }
            }
            // The typed 5 must replace the whole number. Were the number not marked, the 5 would
            // join it and give something like 25.
            for (const QChar c : { QLatin1Char('5'), QLatin1Char('\r') }) {
                QKeyEvent key(QEvent::KeyPress, c == QLatin1Char('5') ? Qt::Key_5 : Qt::Key_Return, Qt::NoModifier, QString(c));
                QCoreApplication::sendEvent(&field, &key);
            }
            EXPECT_EQ(5, field.value()) << before << " after " << clicks;
        }
    };
    check(number);
    check(length);
}

TEST(Widgets, whatIsTypedOutlivesNewsFromOutside)
{
    QWidget window;
    KUnitCtrl length(&window);
    KDoubleSpinBoxBase number(&window);
    // The range has to hold the 111.5 and the 80 used below.
    number.setRange(0, 1000);
    window.show();
    window.activateWindow();
    QCoreApplication::processEvents();
    const auto check = [](auto &field) {
        const auto press = [&field](int key, const char *text) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, QLatin1String(text));
            QCoreApplication::sendEvent(&field, &event);
        };
        field.setValue(9);
        field.setFocus(Qt::TabFocusReason);
        field.setValue(111.5); // it follows from the field before
        press(Qt::Key_8, "8");
        // News that arrives between two typed digits. It must not replace the 8, or the 0 below
        // would not make 80.
        field.setValue(3);
        press(Qt::Key_0, "0");
        press(Qt::Key_Return, "");
        EXPECT_EQ(80, field.value());
        // After Return the typing is over, so a value from outside is taken again.
        field.setValue(3);
        EXPECT_EQ(3, field.value());
    };
    number.setFocus(); // the first one has it from the beginning
    check(length);
    check(number);
}

TEST(GalleryView, aChoiceClosesThePopupAroundIt)
{
    KGalleryAbstractModel model(nullptr, nullptr);
    for (int i = 0; i < 3; ++i)
        model.addElement(new KGalleryModelAbstractItem(&model));
    model.setDirty(false);
    // The pointer turns null if the popup goes away by itself, and the delete at the end then does
    // nothing.
    const QPointer<KPopupWidget> popup(new KPopupWidget(nullptr));
    auto *list = new KScrollGalleryView(&model, KGalleryViewType(), popup);
    popup->setContentWidget(list);
    popup->show();
    auto *view = list->findChild<KGalleryView *>();
    // Gives the items room, so that the place taken from itemRect() lies inside the view.
    view->resize(400, 400);
    const QPoint place = view->itemRect(1).center();
    KListCommand menu(nullptr, nullptr);
    KTriggerCommand entry(nullptr, &menu);
    menu.addSubCommand(&entry);
    model.element(1)->setContextMenuCommand(&menu);
    // The left button chooses the item itself; the right one opens its context menu, where an
    // entry is chosen. Both ways must close the popup, which is shown anew for each.
    for (const Qt::MouseButton button : { Qt::LeftButton, Qt::RightButton }) {
        popup->show();
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent click(type, place, button, button, {});
            QCoreApplication::sendEvent(view, &click);
        }
        // A QMenu is on top only after the right click; otherwise the cast gives null and this
        // step is skipped.
        if (auto *open = qobject_cast<QMenu *>(QApplication::activePopupWidget())) {
            open->setActiveAction(open->actions().first());
            QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
            QCoreApplication::sendEvent(open, &enter);
        }
        EXPECT_FALSE(popup->isVisible()) << button;
    }
    delete popup;
}

TEST(GalleryView, aSubMenuBelowAGalleryStaysOpenWhereTheMouseRests)
{
    KListCommand rows(nullptr, nullptr), inner(nullptr, &rows);
    // Declared after its parent and so destroyed before it; in the other order the parent would
    // delete an object on the stack.
    KTriggerCommand entry(nullptr, &inner);
    inner.addSubCommand(&entry);
    rows.addSubCommand(&inner);
    KPopupWidget popup;
    auto *menu = new KMenuWidget(&rows, &popup, true);
    popup.setContentWidget(menu);
    popup.show();
    QAction *row = menu->actions().first();
    const auto move = [&](int steps) {
        for (int i = 0; i < steps; ++i) {
            // Each step is one pixel further, so every event brings a new position, as from a real
            // mouse.
            const QPoint place = menu->actionGeometry(row).center() + QPoint(i, 0);
            QMouseEvent moved(QEvent::MouseMove, place, menu->mapToGlobal(place), Qt::NoButton, Qt::NoButton, {});
            QCoreApplication::sendEvent(menu, &moved);
        }
    };
    move(10);
    const auto wait = [](int milliseconds) {
        // A loop of its own lets the menu's timers fire while the test waits.
        QEventLoop loop;
        QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
        loop.exec();
    };
    // Looks every 20 milliseconds for at most about two seconds, and goes on as soon as the
    // sub-menu is open.
    for (int i = 0; i < 100 && !row->menu()->isVisible(); ++i)
        wait(20);
    EXPECT_TRUE(row->menu()->isVisible());
    // The pointer stays on the same row, so the sub-menu has no reason to close during the wait.
    move(2);
    wait(1500); // the toolkit looks after a second
    EXPECT_TRUE(row->menu()->isVisible());
}

TEST(GalleryView, aScrollBarGoesWithTheRowsThatNeededIt)
{
    // A fixed size makes the layout predictable: three of these need 300 pixels for one row.
    struct Wide : KGalleryModelAbstractItem {
        using KGalleryModelAbstractItem::KGalleryModelAbstractItem;
        QSize sizeHint(ViewType) const override { return { 100, 40 }; }
    };
    KGalleryAbstractModel model(nullptr, nullptr);
    model.setColumns(3);
    const auto fill = [&](bool staysCrowded) {
        model.clear();
        model.addHeader(QStringLiteral("Head"));
        for (int i = 0; i < 3; ++i) {
            auto *item = new Wide(&model);
            // Each item first takes a row of its own. As addElement() reports every change, the
            // view can pass through the crowded layout even when the items share a row in the end.
            item->setToNewLine(true);
            model.addElement(item);
        }
        // Starts at 1, since element 0 is the heading, which keeps its own row.
        for (int i = 1; i <= 3 && !staysCrowded; ++i)
            model.element(i)->setToNewLine(false);
        model.setDirty(false);
        // setToNewLine() emits nothing, so the view has to be told that the layout differs.
        model.changed();
    };
    fill(false);
    KScrollGalleryView list(&model, KGalleryViewType(), nullptr);
    // Sized for the uncrowded rows. If a scroll bar stayed after it was needed, it would take
    // width from the three items and push the last one down.
    list.resize(list.sizeHint());
    list.show();
    const auto *view = list.findChild<KGalleryView *>();
    for (const bool isCrowded : { false, true, false, false }) {
        fill(isCrowded);
        // Handling one event can post others, such as a new layout after a scroll bar goes, so
        // several rounds are run.
        for (int i = 0; i < 5; ++i)
            QCoreApplication::processEvents();
        // Items 1 and 3 have the same top exactly when all three share a row.
        EXPECT_EQ(view->itemRect(1).top() == view->itemRect(3).top(), !isCrowded);
    }
}

TEST(GalleryView, linesBelowTheEntriesLeavePanesNarrow)
{
    struct Wide : KGalleryModelAbstractItem {
        using KGalleryModelAbstractItem::KGalleryModelAbstractItem;
        QSize sizeHint(ViewType) const override { return { 100, 40 }; }
    };
    KGalleryCommand command(nullptr, nullptr);
    auto *model = new KGalleryAbstractModel(nullptr, &command);
    model->setColumns(8);
    for (int i = 0; i < 8; ++i)
        model->addElement(new Wide(model));
    model->setDirty(false);
    command.setDataSource(model);
    KTriggerCommand entry(nullptr, &command);
    command.addSubCommand(&entry);
    KGallery gallery(&command, nullptr);
    // Eight items of 100 pixels in one row need at least 800.
    EXPECT_GE(gallery.minimumSizeHint().width(), 800);
    gallery.setGalleryViewWidth(300);
    // The entry below the items must not hold the gallery at its former width once the view is
    // made narrower.
    EXPECT_LE(gallery.minimumSizeHint().width(), 300);
}

TEST(GalleryView, itemsComeOnceThoughViewsAskWhileTheyCome)
{
    struct Model : KGalleryAbstractModel {
        using KGalleryAbstractModel::KGalleryAbstractModel;
        bool prepareItems() override
        {
            clear();
            for (int i = 0; i < 3; ++i)
                addElement(new KGalleryModelAbstractItem(this));
            return true;
        }
    } model(nullptr, nullptr);
    // Asks for the items at every change, as a view may. clear() already emits while the list is
    // empty, so without the guard in fetchItems() the two would call each other without end.
    QObject::connect(&model, &KGalleryAbstractModel::itemsChanged, &model, [&] { model.fetchItems(); });
    for (int i = 0; i < 2; ++i) {
        // In the second round the model is dirty but still holds three items, and must end with
        // three again, not six.
        model.setDirty();
        model.fetchItems();
        EXPECT_EQ(model.count(), 3);
    }
}
