/*
 * Checks that a setting written through one way in can be read through another, and how the
 * administrators' files, file rights and a file that can't be written affect it. The fixture
 * points the store at a file in a temporary folder; the tests then go through root keys, a
 * KxSettings view or a registry object. Calling useFile again stands for the next start of a
 * program, and flush has to come before a test looks at the file itself.
 */
#include "core/runtime/settings.h"
#include "core/base/ptr.h"
#include "core/runtime/log.h"

#include <gtest/gtest.h>

#include <QSettings>
#include <QTemporaryDir>

using zbase::tv_bstr;

namespace {

struct Settings : testing::Test {
    Settings() { zrt::settings::useFile(file()); }
    // Lets go of the file while the folder still exists: members are destroyed after this body has
    // run.
    ~Settings() override { zrt::settings::useFile({}); }
    QString file() const { return folder.filePath("office.conf"); }
    QTemporaryDir folder;
};

// "(none)" is the fallback, so a missing value can be told from one stored as an empty text.
QString text(int root, const char16_t *key, const char16_t *name)
{
    tv_bstr value;
    _zav_RegQueryValue(root, key, name, value.put(), u"(none)");
    return value.toQString();
}

}

TEST_F(Settings, administratorsDecideForEverybody)
{
    const auto write = [this](const char *name, const char *text) {
        QFile house(folder.filePath(name));
        house.open(QFile::WriteOnly);
        house.write(text);
    };
    // The section and the path after it make up one key: 6.0, vyn, Services, slides. A blank in a
    // name is written %20, as in the next file.
    write("Office.conf", "[6.0]\nvyn\\Services\\slides=https://slides.example\nvyn\\Services\\fonts=https://fonts.example\n");
    write("Fixed.conf", "[6.0]\nvyn\\Application%20Settings\\VbaSecurityLevel=4\n");
    zrt::settings::useFile(file(), folder.path());
    EXPECT_EQ("https://slides.example", text(RootVyn, u"Services", u"slides"));
    EXPECT_EQ(S_OK, _zav_RegSetValue(RootVyn, u"Services", u"slides", u""));
    // An empty text counts as a choice and hides the administrators' default; fonts, left alone,
    // still shows theirs.
    EXPECT_EQ("", text(RootVyn, u"Services", u"slides"));
    EXPECT_EQ("https://fonts.example", text(RootVyn, u"services", u"FONTS"));
    EXPECT_FALSE(_zav_RegIsFixed(RootVyn, u"Services", u"slides"));
    _zav_RegSetValue(RootVyn, u"Services", u"fonts", u"https://fonts.example"); // confirmed, not chosen
    write("Office.conf", "[6.0]\nvyn\\Services\\fonts=https://other.example\n");
    zrt::settings::useFile(file(), folder.path());
    // Storing a text equal to the default didn't pin it, so the new default comes through. Had
    // line and choice been kept, the old address would show here.
    EXPECT_EQ("https://other.example", text(RootVyn, u"Services", u"fonts"));

    EXPECT_TRUE(_zav_RegIsFixed(RootVyn, u"Application Settings", u"VbaSecurityLevel"));
    EXPECT_EQ(E_ACCESSDENIED, _zav_RegSetValueI(RootVyn, u"Application Settings", u"VbaSecurityLevel", 1));
    // The fixed 4 wins over both the refused 1 and the fallback 2.
    EXPECT_EQ(4, _zav_RegQueryValueI(RootVyn, u"Application Settings", u"VbaSecurityLevel", 2));
}

TEST_F(Settings, oneStoreBehindAllDoors)
{
    _zav_RegSetValueI(RootVyn, u"Application Settings", u"Zoom", 75);
    EXPECT_EQ("75", text(RootVyn, u"application settings", u"ZOOM"));
    // The full path from the user's root leads to the value that RootVyn reaches by its short one.
    EXPECT_EQ("75", text(RootUserAbsolute, u"software\\talvane\\Office\\6.0\\vyn\\Application Settings", u"Zoom"));
    KxSettings view;
    view.beginGroup("Application Settings");
    EXPECT_EQ(75, view.value("zoom").toInt());
    view.setValue("Zoom", "80");
    HRESULT hr = E_FAIL;
    // The view stored the text "80"; reading it as a number gives 80, not the fallback 1.
    EXPECT_EQ(80, _zav_RegQueryValueI(RootVyn, u"Application Settings", u"Zoom", 1, &hr));
    EXPECT_EQ(S_OK, hr);

    EXPECT_EQ("(none)", text(RootVyn, u"Application Settings", u"Other"));
    EXPECT_EQ(7, _zav_RegQueryValueI(RootVyn, u"Nowhere", u"Zoom", 7, &hr));
    EXPECT_EQ(E_FAIL, hr);
    _zav_RegSetValue(RootVyn, u"Application Settings", u"Name", u"Ann");
    // The value exists but "Ann" is no number, so the fallback 7 comes back.
    EXPECT_EQ(7, _zav_RegQueryValueI(RootVyn, u"Application Settings", u"Name", 7, &hr));
    // Writing below RootNone reports success, yet nothing can be read there afterwards.
    EXPECT_EQ(S_OK, _zav_RegSetValueI(RootNone, u"x", u"y", 1));
    EXPECT_EQ("(none)", text(RootNone, u"x", u"y"));

    // What one program writes, the next one reads, also when it stores names with slashes.
    _zav_RegSetValue(RootVyn, u"Recent", u"/home/ann/a%b\\c.pptx", u"§ ü");
    zrt::settings::flush();
    EXPECT_EQ("80", QSettings(file(), QSettings::IniFormat).value("6.0/vyn/Application Settings/Zoom").toString());
    zrt::settings::useFile(file());
    EXPECT_EQ("§ ü", text(RootVyn, u"recent", u"/home/ann/a%b\\c.pptx"));
}

TEST_F(Settings, onlyTheirUserReadsThem)
{
    const auto rights = [this] { return QFileInfo(file()).permissions() & (QFile::ReadGroup | QFile::ReadOther); };
    // The first round creates the file, the second meets one that others may read. The numbers
    // differ so that the second round has something new to write.
    for (const int zoom : { 80, 90 }) {
        _zav_RegSetValueI(RootVyn, u"Application Settings", u"Zoom", zoom);
        zrt::settings::flush();
        EXPECT_EQ(0, int(rights())) << zoom;
        QFile::setPermissions(file(), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther); // as they used to be
        zrt::settings::useFile(file());
    }
}

TEST_F(Settings, keysAreWalkedAndRemoved)
{
    zbase::tv_stdptr<IKRegistry> registry;
    ASSERT_EQ(S_OK, _zav_CreateRegistry(RootVyn, registry.put()));
    const RegistryKey root = registry->RootKey();
    RegistryKey files = 0, one = 0, none = 0;
    EXPECT_EQ(E_FAIL, registry->OpenKey(root, u"RecentFiles\\files", &none));
    ASSERT_EQ(S_OK, registry->CreateKey(root, u"RecentFiles\\files", &files));
    // The key has neither values nor subkeys yet, but it can be opened, and in other capitals.
    EXPECT_EQ(S_OK, registry->OpenKey(root, u"recentfiles\\Files", &none));
    for (const char16_t *name : { u"1", u"2" }) {
        registry->CreateKey(files, name, &one);
        registry->SetText(one, u"path", name);
        registry->CloseKey(one);
    }
    // The variable still holds the number of the key closed last, which must no longer lead to its
    // "path".
    EXPECT_EQ(nullptr, registry->GetText(one, u"path", nullptr)) << "a closed key answers nothing";
    HRESULT hr = E_FAIL;
    tv_bstr name;
    name.attach(registry->EnumSubkey(files, 1, &hr));
    EXPECT_EQ("2", name.toQString());
    // Positions start at 0, so with two subkeys 2 lies past the end. After "1" is deleted, "2"
    // moves up to position 0.
    name.attach(registry->EnumSubkey(files, 2, &hr));
    EXPECT_EQ(E_FAIL, hr);
    EXPECT_EQ(S_OK, registry->DeleteSubkey(files, u"1"));
    name.attach(registry->EnumSubkey(files, 0, &hr));
    EXPECT_EQ("2", name.toQString());

    // A value and a key may share their name.
    registry->SetInteger(files, u"2", 5);
    // Counts the value "2" but not the subkey "2"; deleting that value must leave the subkey and
    // its "path" in place.
    EXPECT_EQ(1, registry->GetValueCount(files));
    EXPECT_EQ(S_OK, registry->DeleteValue(files, u"2"));
    EXPECT_EQ("2", text(RootVyn, u"RecentFiles\\files\\2", u"path"));
}

TEST_F(Settings, unwritableFileIsToldOnceAndValuesStayInMemory)
{
    // Static, so that the observer can reach it without a capture; it therefore outlives the test
    // and is cleared first.
    static QStringList problems;
    problems.clear();
    zrt::setProblemObserver([](const QString &message) { problems << message; });
    problems.clear();
    // A folder in the way stops even root.
    const QString path = folder.filePath("folder.conf");
    QDir().mkpath(path);
    zrt::settings::useFile(path);
    _zav_RegSetValueI(RootVyn, u"Application Settings", u"Zoom", 33);
    zrt::settings::flush();
    // A changed value makes the second flush try again, and still one message is expected for
    // both.
    _zav_RegSetValueI(RootVyn, u"Application Settings", u"Zoom", 34);
    zrt::settings::flush();
    EXPECT_EQ("34", text(RootVyn, u"Application Settings", u"Zoom"));
    // Comes before the ASSERT, which leaves the function when it fails and would keep the observer
    // set.
    zrt::setProblemObserver(nullptr);
    ASSERT_EQ(1, problems.size());
    EXPECT_TRUE(problems[0].contains(path)) << qPrintable(problems[0]);
}
