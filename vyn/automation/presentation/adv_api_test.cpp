/*
 * Checks protection from the outside, through the interfaces that add-ons use. The first test
 * registers a listener that refuses one chosen question at a time and checks that the matching
 * action is denied, then sets protection flags directly to deny saving and exporting. The second
 * saves a presentation, wraps its bytes in a stream medium and opens a second presentation from
 * that.
 */
#include "core/api/adv_api.h"
#include "core/api/enums.h"
#include "core/base/notify_records.h"
#include "core/base/stream.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <QFile>
#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

/// A component that protects presentations: refuses what it is told to.
struct Guard : zbase::KFakeUnknown<IKCoreNotify> {
    int OnCoreNotify(zavNotify *notify) override
    {
        // Other notifications arrive here too. The cast gives null for them, and they pass
        // unchanged.
        auto *question = dynamic_cast<zavAdvApiEventNotify *>(notify);
        if (question && question->code == refuses) {
            // Both fields are cleared because 0xC13 is answered from value, and questions such as
            // 0xC0E from allowed.
            question->allowed = VARIANT_FALSE;
            question->value = 0;
        }
        return 1;
    }
    // No question has the code 0, so 0 refuses nothing.
    int refuses = 0;
};

}

TEST(Protection, whatAComponentRefusesNobodyDoes)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    tv_stdptr<IKCoreObject> object;
    ASSERT_EQ(S_OK, forScripts(program.application)->get_AdvApiRoot(object.put()));
    const auto root = object.query<oldapi::AdvApiRoot>();
    IUnknown *own = static_cast<IKCoreObject *>(presentation);
    tv_stdptr<IUnknown> found, again;
    EXPECT_EQ(E_INVALIDARG, root->GetObject(0, own, found.put()));
    // Kind 3 wants an open presentation. The root object is a valid COM object but isn't in the
    // list, so the search ends without a match.
    EXPECT_EQ(E_INVALIDARG, root->GetObject(3, object.get(), found.put())) << "no open presentation";
    ASSERT_EQ(S_OK, root->GetObject(3, own, found.put()));
    ASSERT_EQ(S_OK, root->GetObject(3, own, again.put()));
    // The same object must come back, or the guard registered on one would not hear questions
    // asked through the other.
    EXPECT_EQ(found, again);

    const auto rights = found.query<oldapi::AdvRight>();
    Guard guard;
    rights->RegisterCoreNotify(1, &guard);
    // Pairs the code of a question with the right that depends on it.
    const struct {
        int question;
        DocumentRight right;
    } cases[] = { { 0xC0E, RightCopy }, { 0xC10, RightSaveAs }, { 0xC13, RightPrint } };
    for (const auto &c : cases) {
        // The right is first shown to be there with nothing refused, so that the denial below can
        // come from the guard alone.
        guard.refuses = 0;
        EXPECT_TRUE(mayDo(presentation, c.right)) << c.question;
        guard.refuses = c.question;
        EXPECT_FALSE(mayDo(presentation, c.right)) << c.question;
    }
    // The loop ended with 0xC13 refused, which is what denies printing here.
    EXPECT_EQ(E_ACCESSDENIED, presentation->PrintOut(-1, -1, nullptr, 1, oldapi::zavTrue, oldapi::zavFalse, oldapi::zavFalse, 0, 0, 1, nullptr, 0, nullptr));
    guard.refuses = 0xC0E;
    ISlide *slide = presentation->coreDocument()->slides()->item(0);
    EXPECT_FALSE(vynMimeData::copyOfPages({ slide }));

    // Nothing changes any more, not even by undoing.
    tv_stdptr<vynoldapi::PageSetup> setup;
    forScripts(presentation)->get_PageSetup(setup.put());
    // Done while editing is still allowed: it leaves a step to undo and a number, 7, that must
    // survive the refused calls.
    ASSERT_EQ(S_OK, setup->put_FirstSlideNumber(7));
    guard.refuses = 0xC11;
    // Editing goes by a stored flag, so the refusal counts from this call on. The rights in the
    // loop above followed the guard without it.
    rights->UpdateRights();
    int32_t number = 0;
    EXPECT_NE(S_OK, setup->put_FirstSlideNumber(8));
    EXPECT_EQ(E_ACCESSDENIED, presentation->Undo(1));
    setup->get_FirstSlideNumber(&number);
    EXPECT_EQ(7, number);
    guard.refuses = 0;
    rights->UpdateRights();
    // The undo that was refused before works now, so the refusal has left the step in place.
    EXPECT_EQ(S_OK, presentation->Undo(1));

    const QString path = program.file("deck.pptx");
    const KVariant none {};
    // Sets the other flags and clears MaySave. Saving under a new name still works, while saving
    // in place is denied.
    presentation->protection().setFlags(~KPresDocProtection::MaySave);
    EXPECT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(path).get(), none, 11, oldapi::zavTriStateMixed));
    EXPECT_EQ(E_ACCESSDENIED, presentation->Save());
    // The flags are replaced as a whole, so MaySave is back and MayExport is the one that is
    // missing.
    presentation->protection().setFlags(~KPresDocProtection::MayExport);
    for (const char *name : { "deck.txt", "deck.docx", "deck.png", "deck.pdf" }) {
        const zbase::tv_bstr file(program.file(name));
        EXPECT_EQ(E_ACCESSDENIED, presentation->SaveCopyAs(file.get(), none, oldapi::zavTriStateMixed)) << name;
        // A denied export must not leave an empty or partial file behind.
        EXPECT_FALSE(QFile::exists(program.file(name))) << name;
    }
    // The guard lives on the stack, so it has to be taken off the list before it goes out of
    // scope.
    rights->UnRegisterCoreNotify(1, &guard);
}

TEST(Protection, presentationsComeFromMedia)
{
    TestProgram program;
    const QString path = program.file("deck.pptx");
    const KVariant none {};
    // This presentation stays open, which is why two are counted at the end.
    ASSERT_EQ(S_OK, program.addPresentation()->SaveAs(zbase::tv_bstr(path).get(), none, 11, oldapi::zavTriStateMixed));
    tv_stdptr<IKCoreObject> object;
    forScripts(program.application)->get_AdvApiRoot(object.put());
    tv_stdptr<IUnknown> advanced, medium, opened;
    ASSERT_EQ(S_OK, object.query<oldapi::AdvApiRoot>()->GetObject(1, nullptr, advanced.put()));
    const auto application = advanced.query<oldapi::AdvApplication>();
    // A path without a file is a bad argument, and medium stays empty for the next use.
    EXPECT_EQ(E_INVALIDARG, application->CreateFileMedium(zbase::tv_bstr(program.file("none")).get(), medium.put()));

    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    tv_stdptr<IStream> stream;
    ASSERT_EQ(S_OK, createStreamOnBytes(file.readAll(), stream.put()));
    ASSERT_EQ(S_OK, application->CreateStreamMedium(KVariant(static_cast<IUnknown *>(stream.get())), medium.put()));
    // Opened without a password, for writing, untitled and with a window.
    ASSERT_EQ(S_OK, application->OpenFromMedium(medium.get(), nullptr, VARIANT_FALSE, VARIANT_TRUE, VARIANT_TRUE, opened.put()));
    EXPECT_EQ(2u, program.application->presentations()->GetCount());
}
