#include "vyn/ui/online/newslide/master_upload.h"

#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/paint/variant_image.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/model/slides/master.h"

#include <QEventLoop>
#include <QJsonDocument>
#include <QRandomGenerator>

TEST(Services, valuesAreSignedInAFixedOrder)
{
    using beautify::signVariant;
    EXPECT_EQ(signVariant(QVariantMap { { "b", "2" }, { "a", "1" }, { "none", QVariant() } }, {}), "a=1b=2");
    EXPECT_EQ(signVariant(QVariantList { "x", "y", true, false, 7 }, {}), "0=x1=y2=13=4=7");
    EXPECT_EQ(signVariant("content", "secret").size(), 32);
}

struct DesignUpload : ShapesTest {
    ~DesignUpload() override { _zav_RegSetValue(RootVyn, u"Services", u"slides", u""); }
};

TEST_F(DesignUpload, theServiceGetsOneMasterAndNoSlides)
{
    QImage photo(900, 600, QImage::Format_RGB32);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(photo.bits()), photo.width() * photo.height());
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> picture;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    ASSERT_EQ(S_OK, data->pictureStore()->createFromImage(BlipJpeg, photo, picture.put()));
    drawing::Fill fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(picture.get()));
    presentation->coreDocument()->designs()->masterItem(0)->getShapeTree()->childAt(0)->setFill(fill);

    const QByteArray file = beautify::makeMasterCopy(slide());
    const UnpackedCopy copy(file);
    int masters = 0;
    ASSERT_TRUE(copy.get());
    copy.get()->designs()->getCount(&masters);
    EXPECT_EQ(masters, 1);
    EXPECT_LE(copy.get()->designs()->masterItem(0)->followLayoutCount(), 4);
    const IKBlipAtom *sent = copy.get()->designs()->masterItem(0)->getShapeTree()->childAt(0)->fill().blip().blipAtom();
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->image().orgWidth(), 450);
    EXPECT_EQ(sent->type(), BlipJpeg) << "photos stay small";

    ServerForTests server;
    const QByteArray place = server.url().authority().toUtf8();
    for (const bool isWelcome : { true, false }) {
        server.answers = { { "POST /token", { 200, isWelcome ? "{\"result\":\"ok\",\"data\":{\"authorization\":\"yes\",\"object_key\":\"k.pptx\",\"domain\":\"" + place + "\"}}" : "{\"result\":\"no\"}" } },
            { "PUT /designs/k.pptx", { 200, "" } } };
        _zav_RegSetValue(RootVyn, u"Services", u"slides", wstr(server.url().toString()));
        beautify::KxUploadMaster upload(nullptr);
        QEventLoop loop;
        QString failure;
        QObject::connect(&upload, &beautify::KxUploadMaster::sendUploadFileKey, [&](const QString &, const QString &why) {
            failure = why;
            loop.quit();
        });
        upload.upload(file);
        QTimer::singleShot(5000, &loop, &QEventLoop::quit);
        loop.exec();
        EXPECT_EQ(upload.uploadKey(), isWelcome ? "k.pptx" : "");
        EXPECT_EQ(failure.isEmpty(), isWelcome);
    }
    EXPECT_EQ(server.bodies["PUT /designs/k.pptx"], file);
    EXPECT_EQ(server.asked.size(), 3);
}
