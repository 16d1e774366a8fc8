/*
 * Checks what a kept text box takes over from its model and what it must leave behind. The first
 * test loads a title with a linked picture, a click that runs a macro, a description and a link in
 * its words, then keeps it and copies it into another presentation. The second one keeps several
 * boxes, changes the lists and saves them. It reads the file again twice, once while the first
 * manager still holds the lock and once after it has gone.
 */
#include "vyn/application/text_boxes/text_box_data.h"

#include "core/base/variant.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/layer/format_guard.h"
#include "core/paint/variant_image.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_frame.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// In twips. 0 means that no font could be read, which none of the sizes expected below equals.
static int fontSizeOf(const drawing::AbstractShape *box)
{
    zbase::tv_stdptr<KTextFontBase> font;
    int size = 0;
    if (SUCCEEDED(box->textFrame()->textstream()->GetCurTextFont(0, font.put(), nullptr)))
        font->GetSize(&size);
    return size;
}

// A stranger's box filled itself with whatever picture of that name lay beside people's own presentations.
TEST(TextBoxData, keptBoxesShowNoOtherFiles)
{
    TestProgram program;
    const QString own = program.file("two/own.png");
    QImage picture(9, 9, QImage::Format_RGB32);
    picture.fill(Qt::red);
    KVPresentation *decks[] = { program.addPresentation(), program.addPresentation() };
    for (KVPresentation *deck : decks) {
        const QString path = program.file(deck == decks[0] ? "one/talk.pptx" : "two/talk.pptx");
        QDir().mkpath(QFileInfo(path).path());
        // Each presentation needs a folder of its own, as the name of a linked picture counts from
        // there.
        ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    }
    ASSERT_TRUE(picture.save(own));
    const auto first = [](KVPresentation *deck) { return deck->coreDocument()->slides()->item(0); };
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> link;
    decks[0]->coreDocument()->getDrawingDataManager(data.put());
    // The link has the bare name. Folder one has no such file, but folder two has a red picture
    // under it, which the copy would show if the name were looked up anew there.
    ASSERT_EQ(S_OK, data->pictureStore()->createLink(QStringLiteral("own.png"), link.put()));
    VynIndividualShape *title = slidePlaceholders(first(decks[0])).front();
    {
        const TransactionLockGuard unrecorded(decks[0]->coreDocument(), true);
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(link.get()));
        title->setFill(fill);
        // The click, the description and the link in the words sit in three different places, and
        // addUserTextBoxFromShape has a separate step for each.
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        zbase::tv_stdptr<IKActionSettingImpl> click;
        presClientData(decks[0]->coreDocument(), title)->createActionSettings(actions.put(), 1);
        ASSERT_EQ(S_OK, actions->GetItem(IKActionSettingsImpl::MouseClick, click.put()));
        click->SetAction(RunMacro);
        click->SetRun(u"Reset");
        title->setDescription("Call this number");
        insertHtml(static_cast<KTextStreamBase *>(title->textFrame()->ensureTextStream()), 0, "<a href=\"Contract.pdf\">Words</a>");
    }
    TextBoxDataMgr boxes(program.file("boxes"));
    ASSERT_EQ(S_OK, boxes.addUserTextBoxFromShape("Mine", title));
    // copyTo changes the second presentation as part of its caller's step, so the test has to open
    // one.
    KTransToolGuard step(&decks[1]->undo(), u"insert");
    drawing::AbstractShape *box = TextBoxDataMgr::copyTo(first(decks[1])->getShapeTree(), boxes.getUserTextBox(0));
    step.done = 1;
    ASSERT_TRUE(box && box->fill().blip().blipAtom());
    // The atom is there but its image is null: the fill came along without finding the picture in
    // folder two.
    EXPECT_TRUE(box->fill().blip().blipAtom()->image().isNull());
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    zbase::tv_stdptr<IKActionSettingImpl> click;
    if (presClientData(decks[1]->coreDocument(), box)->getActionSettings(actions.put()) == S_OK && actions)
        actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
    // No settings at all or none for the click will do as well.
    EXPECT_TRUE(!click || click->GetAction() <= NoAction) << "the look is kept, not where a click leads";
    EXPECT_EQ("", box->description().toStdString());
    AbstractTextStream *words = box->textFrame()->ensureTextStream();
    // The box comes without words, so some are put in to see what typed text starts with. A link
    // left on the closing mark would turn up in them.
    words->InsertText(0, 0, u"Offer", 5, nullptr, 0);
    zav::KPropertyBagRef look;
    words->GetCurChpx(0, look.put(), nullptr);
    EXPECT_FALSE(look && look.has(Chp::Actions));
}

TEST(TextBoxData, keptBoxesComeBackWithTheirLook)
{
    TestProgram program;
    QTemporaryDir folder;
    // The subfolder doesn't exist yet, so load has to make it.
    const QString file = folder.filePath("theme_textbox/textboxdefaults");
    KVPresentation *presentation = program.addPresentation();
    VynIndividualShape *title = slidePlaceholders(presentation->coreDocument()->slides()->item(0)).front();
    {
        KTransToolGuard step(&presentation->undo(), u"type");
        AbstractTextStream *text = title->textFrame()->ensureTextStream();
        text->InsertText(0, 0, u"Words", 5, nullptr, 0);
        zav::KPropertyBagRef large(getDefaultTextPropTable());
        // 66 points, which is none of the built-in sizes 960, 480 and 360. Wherever 1320 turns up
        // below, it came from this title.
        large.set(Chp::FontSize, 1320);
        text->SetTextProp({ 0, 5 }, large.get(), TxMerge, 0, 0, nullptr);
        step.done = 1;
    }
    {
        TextBoxDataMgr boxes(file);
        EXPECT_EQ("Custom1", boxes.nextUserTextBoxName());
        // Leaves number 2 free between two taken ones, for the check of the next name.
        for (const char *name : { "Custom1", "Mine", "Custom3" })
            ASSERT_EQ(S_OK, boxes.addUserTextBoxFromShape(name, title));
        EXPECT_EQ(E_INVALIDARG, boxes.addUserTextBoxFromShape("Mine", title));
        EXPECT_EQ("Custom2", boxes.nextUserTextBoxName());
        // Custom1 goes, so index 0 means Mine from here on.
        EXPECT_EQ(S_OK, boxes.removeUserTextBox(0));
        EXPECT_EQ(S_OK, boxes.useUserTextBoxAsTheme(0));
        // Mine is a horizontal title and replaced kind 0 alone. Kind 3, the vertical title, still
        // has its built-in 960.
        EXPECT_EQ(960, fontSizeOf(boxes.getThemeTextBox(TextBoxDataMgr::Vertical)));
        ASSERT_EQ(S_OK, boxes.save());

        // The first manager is alive and holds the lock, so this one can read what was saved but
        // not write.
        TextBoxDataMgr another(file);
        EXPECT_TRUE(another.isReadOnly());
        EXPECT_EQ(2, another.userTextBoxCount());
        EXPECT_EQ(E_ACCESSDENIED, another.save());
    }
    // Both managers are gone by now, so all that follows comes from the file.
    TextBoxDataMgr boxes(file);
    ASSERT_EQ(2, boxes.userTextBoxCount());
    EXPECT_EQ("Mine", boxes.userTextBoxName(0));
    EXPECT_EQ(0, textBoxKindOf(boxes.getUserTextBox(0)));
    EXPECT_EQ(1320, fontSizeOf(boxes.getUserTextBox(0)));
    EXPECT_FALSE(boxes.getUserTextBox(0)->textFrame()->hasText()) << "the look is kept, not the words";
    // Shows that the kind tag was saved, as load would have made a box of 960 otherwise.
    EXPECT_EQ(1320, fontSizeOf(boxes.getThemeTextBox(0)));
    EXPECT_EQ(S_OK, boxes.resetThemeTextBox(0));
    // The reset takes effect in memory at once, without a save.
    EXPECT_EQ(960, fontSizeOf(boxes.getThemeTextBox(0)));
    zbase::tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, boxes.getThemeTextBox(0)->textFrame()->textstream()->GetCurTextFont(0, font.put(), nullptr));
    zbase::tv_bstr name;
    float spacing = 0;
    font->GetName(name.put(), IKTextFont::Latin);
    font->GetSpacing(&spacing);
    EXPECT_EQ("Arial", name.toQString());
    // In hundredths of a point, so 4 points.
    EXPECT_EQ(400, spacing);
}
