/*
 * Follows a Flash film from its bytes to the outside player. A tiny film is built by hand, its
 * colour is read, and two files of it are laid on a slide. A shell script in the player's place
 * then shows that the embedded bytes arrive unchanged.
 */
#include "vyn/automation/shapes/media/flash_film.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/product.h"
#include "core/store/trans_guard.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/objects/ole_object.h"

#include <QFile>
#include <QThread>

/// A head, a frame of 1 by 1, speed and count, then the colour red and the end.
static QByteArray film(bool isPacked)
{
    // 08 begins with the bits 00001, so a side has one bit: 5 + 4 = 9 bits fill two bytes, and
    // after four more the colour's tag begins at 6.
    const QByteArray body = QByteArray::fromHex("0850" "0001" "0100" "4302" "ff0000" "0000");
    // 8 + 13 = 21, the lowest of the four bytes of the length.
    const char size = char(8 + body.size());
    // qCompress() puts four bytes of its own before the zlib data; the film has none there.
    return isPacked ? QByteArray("CWS\x05") + size + QByteArray(3, '\0') + qCompress(body).mid(4) : QByteArray("FWS\x05") + size + QByteArray(3, '\0') + body;
}

TEST_F(ShapesTest, flashFilmsLieUnderPostersAndPlayOutside)
{
    for (const bool isPacked : { false, true })
        EXPECT_EQ(backgroundOfFlashFilm(film(isPacked)), QColor(Qt::red)) << isPacked;
    EXPECT_FALSE(backgroundOfFlashFilm("GIF89a").isValid());

    QStringList paths;
    for (const char *name : { "a.swf", "b.swf" }) {
        QFile file(program.file(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(film(false));
        paths.append(file.fileName());
    }
    std::vector<zbase::tv_stdptr<vynoldapi::Shape>> added;
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("films"));
        ASSERT_EQ(S_OK, insertFlashFilms(presentation, slide(), paths, &added));
        step.done = 1;
    }
    ASSERT_EQ(2u, added.size());
    float first = 0, second = 0;
    added[0]->get_Left(&first);
    added[1]->get_Left(&second);
    EXPECT_EQ(second - first, 25);
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(added[0].get());
    EXPECT_EQ(KVynOleCoreObject(shape).file().bytes, film(false));

    // A stand-in notes the file that it gets.
    QFile player(program.file("player"));
    ASSERT_TRUE(player.open(QFile::WriteOnly));
    player.write("#!/bin/sh\ncp \"$1\" \"$(dirname \"$0\")/played\"\n");
    player.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    // What is still buffered would be missing when the script runs.
    player.close();
    EXPECT_FALSE(hasFlashPlayer());
    zrt::product::overrideValue(QStringLiteral("Support/FlashPlayerCommand"), player.fileName() + " {file}");
    EXPECT_TRUE(hasFlashPlayer());
    prepareTestAnswers({ int(AnswerYes) });
    EXPECT_EQ(S_OK, OpenedObjects::get().open(presentation, shape));
    QFile played(program.file("played"));
    // The player runs beside the test, so it gets up to 5 seconds. The size counts, as the copy
    // exists before it is full.
    for (int i = 0; i < 500 && played.size() < film(false).size(); ++i)
        QThread::msleep(10);
    // Taken back before the next ASSERT, which could leave the test early and the setting behind.
    zrt::product::overrideValue(QStringLiteral("Support/FlashPlayerCommand"), {});
    ASSERT_TRUE(played.open(QFile::ReadOnly));
    EXPECT_EQ(played.readAll(), film(false));
}
