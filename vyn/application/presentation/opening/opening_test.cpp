#include "core/runtime/product.h"
#include "core/runtime/running_work.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/registration.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QFile>

namespace {

/// An office suite that always makes the same of any file, fails for "bad" ones and never ends with "slow" ones.
struct ForeignFiles : testing::Test {
    ForeignFiles()
    {
        registerConverter();
        KVPresentation *ready = program.addPresentation();
        ready->writeCopy(program.file("ready.pptx"), FormatPptx);
        ready->Close(VARIANT_TRUE);
        QFile script(program.file("convert"));
        script.open(QIODevice::WriteOnly);
        script.write("#!/bin/sh\ncase \"$2\" in *bad*) exit 1;; *slow*) sleep 100;; esac\n"
                     "cp \"$(dirname \"$0\")/ready.pptx\" \"$1/$(basename \"$2\" .odp).pptx\"\n");
        script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), script.fileName() + " {folder} {file}");
    }
    ~ForeignFiles() override { zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), {}); }

    QString make(const char *name)
    {
        QFile file(program.file(name));
        file.open(QIODevice::WriteOnly);
        file.write("foreign");
        return file.fileName();
    }

    TestProgram program;
};

}

TEST_F(ForeignFiles, areConvertedAndStayAsTheyAre)
{
    KVPresentation *opened = program.open(make("it's a $(talk).odp"));
    ASSERT_TRUE(opened);
    EXPECT_TRUE(opened->coreDocument()->slides()->item(0));
    EXPECT_EQ("it's a $(talk)", opened->fullPath()) << "saving it asks for a name";
    EXPECT_EQ(FormatPptx, opened->format());
    EXPECT_EQ(1u, opened->notices().all().count(KPresentationNotices::Converted));
    EXPECT_FALSE(program.open(make("bad.odp")));
    EXPECT_FALSE(program.open(make("letter.txt"))) << "other files are none of its business";
}

TEST_F(ForeignFiles, canBeGivenUp)
{
    QElapsedTimer time;
    time.start();
    program.application->presentations()->startOpening(make("slow.odp"), {});
    ASSERT_EQ(1, KRunningWork::all().size());
    QCoreApplication::processEvents();
    KRunningWork::all().first()->cancel();
    program.application->presentations()->waitForOpenings();
    EXPECT_LT(time.elapsed(), 5000);
    EXPECT_EQ(0u, program.application->presentations()->GetCount());
    EXPECT_TRUE(program.shell.told.isEmpty());
}
