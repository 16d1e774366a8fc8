/*
 * Tries the list of readers on real files: a test gives a presentation its readers with
 * setReaders, saves it, opens it again with one password after another and looks at what each may
 * do. Passwords belong to readers by their place in the list. Where a test needs a list that
 * setReaders would refuse or correct, it writes it straight into the document's passwords object.
 * Other tests pack and open lists without any file.
 */
#include "vyn/application/presentation/permission.h"

#include "core/api/enums.h"
#include "core/layer/document_rights.h"
#include "core/markup/document_passwords.h"
#include "core/markup/package_encryption.h"
#include "core/runtime/gpcrypt.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <gtest/gtest.h>

// Takes the way of Save As, so the presentation goes on under the new path and a later Save writes
// there.
static HRESULT saveAs(KVPresentation *presentation, const QString &path)
{
    KSaveRequest request;
    request.saveAs = true;
    request.path = path;
    return presentation->save(request);
}

// Null when the file can't be opened, which the tests use as the sign of a refused password.
static KVPresentation *openAs(TestProgram &program, const QString &path, const QString &password)
{
    VynOpenArgs args;
    args.openPassword = password;
    return program.open(path, args);
}

// A template opened as a new presentation must drop Guest's last day, while the template opened as
// itself must keep it.
TEST(Permission, theLastDayOfATemplateIsNoneOfWhatPeopleMakeOfIt)
{
    using P = PermissionEntry;
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    // Today as the last day still lets Guest open the file. Ann has none, as setReaders wants one
    // person with lasting full control.
    ASSERT_EQ(S_OK, setReaders(deck->coreDocument(), { { "Ann", P::FullControl }, { "Guest", P::View | P::Edit | P::Save | P::Copy, QDate::currentDate() } }, { "a", "b" }));
    ASSERT_EQ(S_OK, saveAs(deck, program.file("offer.potx")));
    for (const bool isNew : { true, false }) {
        VynOpenArgs args;
        args.untitled = isNew;
        args.openPassword = QStringLiteral("b");
        KVPresentation *made = program.open(program.file("offer.potx"), args);
        ASSERT_TRUE(made);
        // The reader at 1 is Guest. His last day must be there exactly when the template itself
        // was opened.
        EXPECT_EQ(!isNew, readersOf(made->coreDocument()).all.value(1).lastDay.isValid());
        made->Close(VARIANT_FALSE);
    }
}

// With the right to copy, a reader's own version under another name loses his last day, but nobody
// else's. Without that right, and in the original file, all the days stay.
TEST(Permission, whoMayCopyAPresentationKeepsWhatHeMadeOfIt)
{
    using P = PermissionEntry;
    TestProgram program;
    const QString offer = program.file("offer.pptx"), own = program.file("plans.pptx"), copy = program.file("copy.pptx");
    // A week ahead, so that no date runs out should the test pass midnight.
    const QDate soon = QDate::currentDate().addDays(7);
    KVPresentation *deck = program.addPresentation();
    constexpr uint32_t Changes = P::View | P::Edit | P::Save;
    ASSERT_EQ(S_OK, setReaders(deck->coreDocument(), { { "Ann", P::FullControl }, { "Guest", Changes | P::Copy, soon }, { "Clerk", Changes, soon } }, { "a", "b", "c" }));
    ASSERT_EQ(S_OK, saveAs(deck, offer));
    deck->Close(VARIANT_FALSE);
    // Opens as Ann, who has no last day and so can always look. A file that doesn't open gives an
    // empty list, which matches none of the expected ones.
    const auto lastDays = [&](const QString &path) {
        KVPresentation *opened = openAs(program, path, "a");
        QVector<QDate> days;
        for (const DocumentReader &reader : opened ? readersOf(opened->coreDocument()).all : QVector<DocumentReader>())
            days.append(reader.lastDay);
        if (opened)
            opened->Close(VARIANT_FALSE);
        return days;
    };
    // The dates are those of Ann, Guest and Clerk. Guest may copy, so his own is gone in the first
    // case; Clerk may not, so his stays in the second.
    const struct { const char *password; QVector<QDate> expected; } cases[] = { { "b", { {}, {}, soon } }, { "c", { {}, soon, soon } } };
    for (const auto &c : cases) {
        KVPresentation *opened = openAs(program, offer, c.password);
        ASSERT_TRUE(opened);
        // A copy and a plain Save come before Save As. Had the copy taken the day off the open
        // document, Save would have written that into the offer, and the check after the loop
        // would find it.
        ASSERT_EQ(S_OK, opened->SaveCopyAs(zbase::tv_bstr(copy).get(), KVariant(), oldapi::zavTriStateMixed));
        ASSERT_EQ(S_OK, opened->Save());
        ASSERT_EQ(S_OK, saveAs(opened, own));
        opened->Close(VARIANT_FALSE);
        EXPECT_EQ(c.expected, lastDays(own)) << c.password;
    }
    // By now both Guest and Clerk have saved this file in place.
    EXPECT_EQ((QVector<QDate> { {}, soon, soon }), lastDays(offer)) << "it is Ann's";
    // Midnight comes.
    KVPresentation *opened = openAs(program, offer, "b");
    ASSERT_TRUE(opened);
    DocumentReaders readers = readersOf(opened->coreDocument());
    readers.all[1].lastDay = QDate::currentDate().addDays(-1);
    // Goes past the checks of setReaders and only changes the date, which leaves the open document
    // as it would be after midnight.
    passwordsOf(opened->coreDocument())->setReaders(readers);
    EXPECT_EQ(S_OK, saveAs(opened, own)) << "the work of the evening would be lost";
    opened->Close(VARIANT_FALSE);
    // With yesterday still in the list Guest would be turned away, so this also shows that saving
    // took his day off.
    EXPECT_TRUE(openAs(program, own, "b"));
}

// Follows one list through refusal, saving, opening by each reader, scripts, slides taken by
// others, and the key that packages use. Nobody but Ann has a right to print, since only she has
// full control.
TEST(Permission, eachReaderMayDoWhatTheListSays)
{
    using P = PermissionEntry;
    TestProgram program;
    const QString path = program.file("salaries.pptx");
    KVPresentation *deck = program.addPresentation();
    KPresentation *document = deck->coreDocument();
    const QDate yesterday = QDate::currentDate().addDays(-1);
    // Dan's day is already over. setReaders takes him all the same, because Ann alone meets the
    // demand for full control.
    const QVector<DocumentReader> readers { { "Ann", P::FullControl }, { "Bob", P::View }, { "Cleo", P::View | P::Edit | P::Save },
        { "Dan", P::View | P::Edit, yesterday } };
    // The password b appears twice, so it couldn't tell Bob from Cleo.
    EXPECT_EQ(setReaders(document, readers, { "a", "b", "b", "d" }), E_INVALIDARG) << "who is it?";
    // Without Ann nobody has full control; this is found before any password is looked at.
    EXPECT_EQ(setReaders(document, readers.mid(1), { "b", "c", "d" }), E_ACCESSDENIED) << "nobody could change it again";
    // The name has no extension on purpose: the file is then expected as locked.pptx.
    const auto saveWithReaders = [&] {
        return deck->SaveCopyAs(zbase::tv_bstr(program.file("locked")).get(), KVariant(TypeWithReaders), oldapi::zavFalse);
    };
    // Must run before the list is set: a type meant for readers is refused while there are none.
    EXPECT_EQ(saveWithReaders(), IoPasswordNeeded) << "everybody could open it";
    ASSERT_EQ(setReaders(document, readers, { "a", "b", "c", "d" }), S_OK);
    EXPECT_EQ(saveWithReaders(), S_OK);
    EXPECT_FALSE(openAs(program, program.file("locked.pptx"), "wrong"));
    ASSERT_EQ(saveAs(deck, path), S_OK);
    EXPECT_EQ(saveAs(deck, program.file("salaries.ppt")), E_ACCESSDENIED) << "nobody could open it";
    deck->Close(VARIANT_TRUE);

    // Cleo has no right to copy but may still save elsewhere, since that needs only the right to
    // save here.
    const struct {
        const char *password, *name;
        bool edits, saves, savesElsewhere, prints;
    } cases[] = { { "b", "Bob", false, false, false, false }, { "c", "Cleo", true, true, true, false },
        { "a", "Ann", true, true, true, true } };
    for (const auto &c : cases) {
        KVPresentation *own = openAs(program, path, c.password);
        ASSERT_TRUE(own) << c.name;
        // The same object that answers for rights must also be found under the second interface.
        const auto information = own->service<IKPermissionInformation>();
        ASSERT_TRUE(information);
        EXPECT_EQ(information->userName(), c.name);
        EXPECT_EQ(mayDo(own, RightEdit), c.edits) << c.name;
        EXPECT_EQ(mayDo(own, RightSave), c.saves) << c.name;
        EXPECT_EQ(mayDo(own, RightPrint), c.prints) << c.name;
        // Scripts may do no more than people.
        zbase::tv_stdptr<vynoldapi::Slides> slides;
        zbase::tv_stdptr<vynoldapi::_Slide> slide;
        // Scripts go through their own interfaces, so these have to refuse by themselves what the
        // program's windows would not offer.
        ASSERT_EQ(S_OK, forScripts(own)->get_Slides(slides.put()));
        ASSERT_EQ(S_OK, slides->Item(KVariant(1), slide.put()));
        EXPECT_EQ(slide->put_AnimationScheme(1), c.edits ? S_OK : E_ACCESSDENIED) << c.name;
        // The expected result comes from mayDo, so that scripts and people are held to one answer.
        EXPECT_EQ(slide->Export(zbase::tv_bstr(program.file("slide.png")).get(), nullptr, 0, 0), mayDo(own, RightExport) ? S_OK : E_ACCESSDENIED) << c.name;
        EXPECT_EQ(SUCCEEDED(saveAs(own, program.file("copy.pptx"))), c.savesElsewhere) << c.name;
        own->Close(VARIANT_TRUE);
    }
    EXPECT_FALSE(openAs(program, path, "d")) << "his last day is over";
    // Nor may other presentations take its slides.
    KVPresentation *other = program.addPresentation();
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    ASSERT_EQ(S_OK, forScripts(other)->get_Slides(slides.put()));
    // Bob may view but not take slides out, Dan's password fits but his day is over, and Ann may
    // do it. The password is the one that the shell answers with when asked.
    for (const auto &[password, result] : { std::pair { "b", E_ACCESSDENIED }, { "d", IoNoReadPermission }, { "a", S_OK } }) {
        program.shell.password = password;
        EXPECT_EQ(result, slides->InsertFromFile(zbase::tv_bstr(path).get(), 1, 1, -1, nullptr)) << password;
    }
    // Otherwise the shell could go on answering with Ann's password, and the last check, which
    // opens the file without any, would prove nothing.
    program.shell.password.clear();
    // Who saved it knew one password only, and still all others fit.
    EXPECT_TRUE(openAs(program, program.file("copy.pptx"), "b"));
    EXPECT_FALSE(openAs(program, path, "e"));

    KVPresentation *own = openAs(program, path, "a");
    ASSERT_TRUE(own);
    // Packages open a copy with its key, and write another one.
    ASSERT_EQ(own->writeCopy(program.file("work.pptx"), FormatPptx), S_OK);
    VynOpenArgs again;
    // This is the key of the document, not a password that somebody types.
    again.openPassword = passwordsOf(own->coreDocument())->openPassword();
    EXPECT_FALSE(program.open(program.file("work.pptx"), again)) << "readers may know it, and have no full control";
    // Only a copy of what is already open may be opened by the key itself.
    again.isCopyOfOpen = true;
    KVPresentation *copy = program.open(program.file("work.pptx"), again);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->writeCopy(program.file("package.pptx"), FormatPptx), S_OK);
    // Bob's password still fits after two rounds of writing, so the whole list went along with the
    // copy.
    EXPECT_TRUE(openAs(program, program.file("package.pptx"), "b"));
    EXPECT_EQ(setReaders(own->coreDocument(), {}, {}), S_OK);
    EXPECT_EQ(own->Save(), S_OK);
    own->Close(VARIANT_TRUE);
    // With the readers gone the file must open without a password.
    EXPECT_TRUE(program.open(path));
}

// Empty when the file can't be read.
static QByteArray bytesOf(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// Removing Eve has to change the key, since she may have kept the old one; a mere change of rights
// must not.
TEST(Permission, whoIsRemovedReadsNothingNew)
{
    using P = PermissionEntry;
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    KPresentation *document = deck->coreDocument();
    const auto passwords = passwordsOf(document);
    ASSERT_EQ(setReaders(document, { { "Ann", P::FullControl }, { "Bob", P::View }, { "Eve", P::View } }, { "a", "b", "e" }), S_OK);
    const QString old = passwords->openPassword();
    QVector<DocumentReader> readers = readersOf(document).all;
    readers[1].rights = P::View | P::Print;
    // No passwords are given, so every lock is kept and the key can stay.
    ASSERT_EQ(setReaders(document, readers, {}), S_OK);
    EXPECT_EQ(passwords->openPassword(), old) << "all may go on";
    readers.removeLast();
    // Eve's lock is missing now, which calls for a new key. Ann and Bob are sure, so it can reach
    // them without new passwords.
    ASSERT_EQ(setReaders(document, readers, {}), S_OK) << "nobody needs another password";
    const QString path = program.file("salaries.pptx");
    ASSERT_EQ(saveAs(deck, path), S_OK);
    deck->Close(VARIANT_TRUE);
    QByteArray content;
    // Tries the old key on the package itself, past the list of readers, because Eve needs no lock
    // if she remembers the key.
    EXPECT_EQ(opc::decryptPackage(bytesOf(path), old, &content), opc::Unlocked::WrongPassword);
    EXPECT_FALSE(openAs(program, path, "e"));
    // Those who stay get the new key with the passwords they had.
    for (const char *password : { "a", "b" }) {
        KVPresentation *own = openAs(program, path, password);
        ASSERT_TRUE(own) << password;
        own->Close(VARIANT_TRUE);
    }
}

// Any reader can write a list in which Bob has his key, and would go on reading as Bob.
TEST(Permission, aListThatOthersWroteLetsNobodyGoOnReading)
{
    using P = PermissionEntry;
    TestProgram program;
    const QString path = program.file("salaries.pptx");
    KVPresentation *deck = program.addPresentation();
    ASSERT_EQ(S_OK, setReaders(deck->coreDocument(), { { "Ann", P::FullControl }, { "Bob", P::View }, { "Eve", P::FullControl }, { "Tom", P::View } }, { "a", "b", "e", "t" }));
    ASSERT_EQ(S_OK, saveAs(deck, path));
    deck->Close(VARIANT_TRUE);
    // Opens as who, takes out the reader at which and saves only if setReaders agreed. A refused
    // change therefore leaves the file for the next step as it was.
    const auto remove = [&](const char *who, int which, const QStringList &passwords = {}) {
        KVPresentation *opened = openAs(program, path, who);
        if (!opened)
            return E_FAIL;
        QVector<DocumentReader> readers = readersOf(opened->coreDocument()).all;
        readers.remove(which);
        const HRESULT hr = setReaders(opened->coreDocument(), readers, passwords);
        if (hr == S_OK) {
            EXPECT_EQ(S_OK, opened->Save());
        }
        opened->Close(VARIANT_TRUE);
        return hr;
    };
    // Tom goes without any new password. It shows that the list is sure to begin with, so that the
    // later refusal comes from what Eve changes.
    EXPECT_EQ(S_OK, remove("a", 3));
    KVPresentation *opened = openAs(program, path, "e");
    ASSERT_TRUE(opened);
    DocumentReaders readers = readersOf(opened->coreDocument());
    // Eve puts another public key in Bob's place, claims that it is sure and marks the list anew,
    // as somebody with the document's key can.
    readers.all[1].publicKey = zrt::gpcrypt::NewKeyPair().publicKey;
    readers.all[1].isSure = true;
    markReaders(&readers.all);
    passwordsOf(opened->coreDocument())->setReaders(readers);
    ASSERT_EQ(S_OK, opened->Save());
    opened->Close(VARIANT_TRUE);
    // When Ann opens the file, Bob no longer counts as sure in spite of the stored claim, so the
    // new key isn't given to him unseen.
    EXPECT_EQ(IoPasswordNeeded, remove("a", 2));
    // The passwords go by place after the removal: Ann at 0 keeps hers, Bob at 1 gets a new one
    // and with it new keys.
    EXPECT_EQ(S_OK, remove("a", 2, { "", "new" })) << "Ann has typed hers";

    opened = openAs(program, path, "a");
    ASSERT_TRUE(opened);
    readers = readersOf(opened->coreDocument());
    // The twin has Bob's lock and keys under another name, so Bob's password would fit both.
    DocumentReader twin = readers.all[1];
    twin.name = "Cleo";
    readers.all.append(twin);
    passwordsOf(opened->coreDocument())->setReaders(readers);
    ASSERT_EQ(S_OK, opened->Save());
    opened->Close(VARIANT_TRUE);
    // No password is given here, so setReaders can answer this only for an entry with an empty
    // lock: the twin didn't keep Bob's.
    EXPECT_EQ(E_INVALIDARG, remove("a", 1)) << "Bob would go on as Cleo";
}

// Ann's password went with her place in the list, and the next file had it no more.
TEST(Permission, nobodyTakesThePlaceOfWhoOpensTheFile)
{
    using P = PermissionEntry;
    TestProgram program;
    KPresentation *document = program.addPresentation()->coreDocument();
    ASSERT_EQ(S_OK, setReaders(document, { { "Ann", P::FullControl }, { "Bob", P::View } }, { "a", "b" }));
    DocumentReaders readers = readersOf(document), opened;
    const QString key = passwordsOf(document)->openPassword();
    // Has Ann's lock but Bob's public key, and stands before Ann, where a search by password would
    // meet it first.
    DocumentReader forged = readers.all[0];
    forged.name = "Cleo";
    forged.publicKey = readers.all[1].publicKey;
    readers.all.prepend(forged);
    // Ann's password must still yield the key, whichever entry comes first.
    ASSERT_EQ(key, openReaders(packedReaders(readers, key), "a", &opened));
    passwordsOf(document)->setReaders(opened);
    EXPECT_EQ(E_INVALIDARG, setReaders(document, opened.all, {})) << "Cleo has no password";
    QVector<DocumentReader> rest = opened.all;
    // Backwards, so that a removal doesn't shift entries that are still to be looked at.
    for (int i = rest.size() - 1; i >= 0; --i) {
        if (rest[i].lock.isEmpty())
            rest.remove(i);
    }
    // Exactly one of the two entries with Ann's lock has lost it.
    ASSERT_EQ(1, opened.all.size() - rest.size());
    // The entry with the empty lock isn't among those kept, so this also makes a new key.
    EXPECT_EQ(S_OK, setReaders(document, rest, {}));
    // The file as it would be saved next: Ann's password has to give out the new key, which it can
    // only if her own place was kept.
    EXPECT_EQ(passwordsOf(document)->openPassword(), openReaders(packedReaders(readersOf(document), passwordsOf(document)->openPassword()), "a", &opened));
}

// Each removal makes a new key, and the next one is made by somebody else. The list must stay sure
// from hand to hand, or setReaders would ask for passwords.
TEST(Permission, severalPeopleMayChangeTheList)
{
    using P = PermissionEntry;
    TestProgram program;
    const QString path = program.file("salaries.pptx");
    KVPresentation *deck = program.addPresentation();
    ASSERT_EQ(S_OK, setReaders(deck->coreDocument(), { { "Ann", P::FullControl }, { "Ben", P::FullControl }, { "Cleo", P::View }, { "Dan", P::View }, { "Eve", P::View } }, { "a", "b", "c", "d", "e" }));
    ASSERT_EQ(S_OK, saveAs(deck, path));
    deck->Close(VARIANT_TRUE);
    // Three rounds take Eve, Dan and Cleo in turn, so Ann and Ben, who open the file, are never
    // removed.
    for (const char *who : { "a", "b", "a" }) {
        KVPresentation *opened = openAs(program, path, who);
        ASSERT_TRUE(opened) << who;
        QVector<DocumentReader> readers = readersOf(opened->coreDocument()).all;
        readers.removeLast();
        EXPECT_EQ(S_OK, setReaders(opened->coreDocument(), readers, {})) << who;
        EXPECT_EQ(S_OK, opened->Save());
        opened->Close(VARIANT_TRUE);
    }
    EXPECT_TRUE(openAs(program, path, "b"));
}

/// Their locks hold the document's key itself.
TEST(Permission, listsOfOlderVersionsStillOpen)
{
    const QString key = "key of the document";
    QJsonArray locks, people;
    // Each name serves as the password of its reader too.
    for (const char *name : { "ann", "bob", "eve" }) {
        QByteArray lock = key.toUtf8();
        ASSERT_TRUE(zrt::gpcrypt::Encode(name, lock));
        locks.append(QString::fromLatin1(lock.toBase64()));
        people.append(QJsonObject { { "name", name }, { "rights", int(PermissionEntry::FullControl) } });
    }
    QByteArray list = QJsonDocument(people).toJson();
    // The list of people is encrypted with the document's key, so it can be read only after some
    // lock has given that out.
    ASSERT_TRUE(zrt::gpcrypt::Encode(key, list));
    const QByteArray packed = QJsonDocument(QJsonObject { { "locks", locks }, { "people", QString::fromLatin1(list.toBase64()) } }).toJson();

    DocumentReaders readers;
    // The key opens the list but is nobody's password, and must not be taken for one.
    EXPECT_EQ(openReaders(packed, key, &readers), QString());
    ASSERT_EQ(openReaders(packed, "bob", &readers), key);
    EXPECT_EQ(readers.present, 1);
    DocumentReaders again;
    // Packed again, the list must open for Bob, who opened it, and for Ann, whose password wasn't
    // typed.
    const QByteArray saved = packedReaders(readers, key);
    for (const char *name : { "ann", "bob" })
        EXPECT_EQ(openReaders(saved, name, &again), key) << name;
    DocumentReaders damaged = readers;
    damaged.all[0].publicKey = QByteArray(32, '\0'); // no key at all
    EXPECT_EQ(openReaders(packedReaders(damaged, key), "bob", &again), key) << "nobody could open the file any more";

    TestProgram program;
    KPresentation *document = program.addPresentation()->coreDocument();
    passwordsOf(document)->setOpenPassword(key);
    // Sets key and list directly, with Bob as the present reader.
    passwordsOf(document)->setReaders(readers);
    const QVector<DocumentReader> rest = readers.all.mid(0, 2);
    // Eve is left out, so a new key is needed, and the old list has nothing that makes Ann sure.
    EXPECT_EQ(setReaders(document, rest, {}), IoPasswordNeeded) << "nothing else could give Ann the new key";
    // The one password is for place 0, Ann. Bob at 1 reads as empty and keeps his.
    EXPECT_EQ(setReaders(document, rest, { "new" }), S_OK) << "Bob's was typed when he opened it";
}
