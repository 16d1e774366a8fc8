#include "vyn/application/presentation/saving/save.h"

#include "core/base/notify_sink.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application_for_tests.h"

#include <QFile>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <unistd.h>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

constexpr auto NoChange = oldapi::ZavTriState(-2);

QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
}

/// Closes a presentation before or after it was saved.
class Closer : public KDocCoreNotify {
public:
    Closer(KVPresentation *presentation, QObject *owner, bool before)
        : KDocCoreNotify(presentation, owner)
        , m_presentation(presentation)
        , m_before(before)
    {
    }

private:
    bool close(bool now)
    {
        if (now) {
            m_presentation->setSaved(true);
            m_presentation->Close(0);
        }
        return true;
    }
    bool docBeforeSaveNotify(IKDocument *, zavSaveNotify *) override { return close(m_before); }
    bool docAfterSaveNotify(IKDocument *, zavSaveNotify *) override { return close(!m_before); }

    KVPresentation *m_presentation;
    bool m_before;
};

}

TEST(Saving, copiesAndPicturesLeaveFilesThatTheyCantReplace)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString taken = program.file("taken.pptx"), old = program.file("old.emf"), film = program.file("film.mp4");
    for (const QString &path : { taken, old }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("work of others"));
    }
    const int other = ::open(qPrintable(taken), O_RDWR);
    struct flock whole {};
    whole.l_type = F_WRLCK;
    ASSERT_EQ(0, ::fcntl(other, F_OFD_SETLK, &whole));
    const auto copy = [&](const QString &path) { return presentation->SaveCopyAs(tv_bstr(path).get(), KVariant::missing(), NoChange); };
    EXPECT_LT(copy(taken), 0);
    EXPECT_EQ("work of others", content(taken));
    ::close(other);
    EXPECT_EQ(S_OK, copy(taken));
    EXPECT_TRUE(content(taken).startsWith("PK"));
    EXPECT_LT(copy(film), 0);
    EXPECT_FALSE(QFile::exists(film));
    EXPECT_LT(copy(program.folder.path() + QLatin1Char('/')), 0);
    EXPECT_EQ(HRESULT(STG_E_PATHNOTFOUND), copy(program.file("missing/x.pptx")));

    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::_Slide> slide;
    presentation->get_Slides(slides.put());
    ASSERT_EQ(S_OK, slides->Item(KVariant(int32_t(1)), slide.put()));
    EXPECT_LT(slide->Export(tv_bstr(old).get(), tv_bstr(QStringLiteral("EMF")).get(), 100, 100), 0);
    EXPECT_EQ("work of others", content(old));
    EXPECT_EQ(S_OK, slide->Export(tv_bstr(program.file("a.png")).get(), nullptr, 100, 100));
}

TEST(Saving, listenersMayCloseThePresentation)
{
    for (const bool before : { true, false }) {
        TestProgram program;
        QObject owner;
        KVPresentation *presentation = program.addPresentation();
        const Closer closer(presentation, &owner, before);
        KSaveRequest request;
        request.saveAs = request.quiet = true;
        request.path = program.file("a.pptx");
        EXPECT_EQ(before, presentation->save(request) < 0);
        EXPECT_EQ(!before, QFile::exists(request.path));
        EXPECT_EQ(0u, program.application->presentations()->GetCount());
    }
}
