/*
 * Asks an open presentation for its services and checks that they answer for its own content. The
 * first test makes that content as it goes, a comment, a linked copy of the deck and a plain
 * shape, and then questions comments, links, fonts, media, printing and pictures in turn. The
 * second checks that the same interfaces can be reached through QueryInterface and lead back to
 * the presentation.
 */
#include "vyn/api/interfaces/document_faces.h"

#include "core/markup/document_passwords.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/media.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/comments.h"

struct DocumentFaces : ShapesTest { };

TEST_F(DocumentFaces, answerForTheirPresentation)
{
    zbase::tv_stdptr<IComments> comments;
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, slide()->getComments(comments.put()));
    {
        // The block ends this step before RemoveAllComments opens its own, so that the two can be
        // undone separately.
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        comments->Add(comment.put());
        step.done = 1;
    }
    const auto remarks = presentation->service<IKPreCommentsInfo>();
    ASSERT_TRUE(remarks);
    // The registered function makes a new object whenever it runs, so equal pointers show that the
    // presentation keeps the first one.
    EXPECT_EQ(remarks, presentation->service<IKPreCommentsInfo>()) << "made once";
    EXPECT_EQ(1, remarks->GetCommentCount());
    EXPECT_EQ(S_OK, remarks->RemoveAllComments());
    EXPECT_EQ(0, remarks->GetCommentCount());
    // One step back undoes the removal and not the adding before it, so the comment is there
    // again.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(1, remarks->GetCommentCountOfSlide(0));

    // The copy gives the link a real file to point at, one that can be deleted further down.
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(path, 0));
    using namespace oldapi;
    zbase::tv_stdptr<vynoldapi::Shape> object, box;
    // The zavTrue near the end asks for a link to the file and not for an embedded copy; without
    // it there would be no link to count.
    ASSERT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(path).get(), zavFalse, nullptr, 0, nullptr, zavTrue, object.put()));
    ASSERT_EQ(S_OK, shapes->AddShape(ZavAutoShapeType(1), 0, 0, 9, 9, box.put()));
    EXPECT_TRUE(object.query<IZavShapeEx>()->IsPresentationOleObject());
    EXPECT_FALSE(box.query<IZavShapeEx>()->IsPresentationOleObject());
    const auto links = presentation->service<IKOleLinks>();
    QString source;
    ASSERT_TRUE(links);
    // The plain box is no link, so 0 is the only valid index.
    ASSERT_EQ(1, links->GetLinkCount());
    EXPECT_EQ(S_OK, links->GetLinkSource(0, &source));
    EXPECT_EQ(path, source);
    EXPECT_EQ(S_OK, links->UpdateAutomaticLinks());
    // The link outlives its file: index 0 is still found and reports the missing file, while index
    // 1 already fails the range check.
    ASSERT_TRUE(QFile::remove(path));
    EXPECT_EQ(STG_E_FILENOTFOUND, links->UpdateLink(0));
    EXPECT_EQ(E_INVALIDARG, links->UpdateLink(1));

    const auto fonts = presentation->service<IKEmbFontsOp>();
    ASSERT_TRUE(fonts);
    // An empty name is turned down before the data is looked at. The data in the next call passes
    // that check and fails only when it is loaded as a font.
    EXPECT_EQ(E_INVALIDARG, fonts->LoadEmbeddedFont({}, "x"));
    EXPECT_EQ(E_FAIL, fonts->LoadEmbeddedFont(QStringLiteral("Broken"), "no font"));
    EXPECT_FALSE(fonts->IsEmbeddedFamily(QStringLiteral("Broken")));
    zbase::tv_stdptr<IKMediaGraph> graph;
    ASSERT_TRUE(presentation->service<IKMediaPlayService>());
    EXPECT_EQ(E_INVALIDARG, presentation->service<IKMediaPlayService>()->GetMediaGraph(slide()->getShapeTree()->childAt(0), graph.put()));
    EXPECT_TRUE(presentation->service<IColorSchemeDataPool>());
    int32_t colors = 0;
    const auto scheme = presentation->service<vynoldapi::ColorScheme>();
    ASSERT_TRUE(scheme);
    EXPECT_EQ(S_OK, scheme->get_Count(&colors));
    EXPECT_EQ(8, colors);
    EXPECT_TRUE(presentation->service<vynoldapi::DrawUtil>());
    zbase::tv_stdptr<IUnknown> passwords;
    // Asked for by a bare id, the service arrives through a void pointer. It is received as
    // IUnknown and then queried for the interface that counts.
    EXPECT_EQ(S_OK, presentation->GetDocumentService(guidFromText("4E08F133-114D-4DDC-ACB7-0544656F854F"), passwords.putVoid()));
    EXPECT_TRUE(passwords.query<IKDocumentPasswords>());
    zbase::tv_stdptr<IPrintPreDrawer> sheets;
    ASSERT_EQ(S_OK, presentation->service<IPrintServiceCreator>()->CreatePrintService(sheets.put()));
    EXPECT_EQ(1, sheets->GetPageCount());
    const auto pictures = presentation->service<ISlideToImage>();
    EXPECT_EQ(S_OK, pictures->RenderSlideToFile(0, QStringLiteral("png"), program.file("slide.png")));
    // Reading the file back shows that it holds a real picture, which S_OK alone would not prove.
    EXPECT_FALSE(QImage(program.file("slide.png")).isNull());
    // There is no slide at index 7, so the call is refused before anything is drawn.
    EXPECT_EQ(E_INVALIDARG, pictures->RenderSlideToFile(7, QStringLiteral("png"), program.file("none.png")));
}

TEST_F(DocumentFaces, leadToEachOther)
{
    // The presentation has more than one COM base, so the cast settles which IUnknown is meant.
    IUnknown *document = static_cast<IKCoreObject *>(presentation);
    const auto file = zbase::queryInterface<oldapi::PresentationEx>(document);
    ASSERT_TRUE(file);
    EXPECT_EQ(file, presentation->service<oldapi::PresentationEx>());
    // The way back has to end at the very same presentation, not at a copy or a wrapper.
    EXPECT_EQ(static_cast<IKDocument *>(presentation), file.query<IKDocument>().get());
    EXPECT_TRUE(zbase::queryInterface<ISlideToImage>(document));
    EXPECT_TRUE(zbase::queryInterface<IPrintServiceCreator>(document));
    EXPECT_TRUE(zbase::queryInterface<IPresentRightInfo>(document));
}
