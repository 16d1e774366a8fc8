// Checks the description of the commands without a display; runs as a test:
//     zuicheck [--keys]     (lists the keys that are taken, too)
// Faults: elements and classes nobody knows, core commands that don't exist, names given twice or to nothing, menus and commands
// that code looks up and the file lacks, theme icons that the icon theme lacks, commands without a handler and without a word
// why, buttons that stay grey for ever or do nothing, keys given to two commands, texts without a translation: of commands, and those that
// stand in the source.
#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/legacy_command.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/skin.h"
#include "core/layer/command_ids.h"
#include "core/runtime/dirs.h"
#include "core/runtime/text_table.h"
#include "core/text/text_commands.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/view/controls/control_commands.h"

#include <QDir>
#include <QDirIterator>
#include <QJsonArray>
#include <QJsonDocument>
#include <QKeySequence>
#include <QMap>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <cstdio>
#include <typeinfo>

namespace {

/// Names that the program asks the command tree for.
constexpr const char *WantedCommands[] = { "ObjectSelect", "ToolBarGroup", "ShapeEffects", "FontEffects", "shape_shadow_ostrel",
    "shape_reflection_ostrel", "shape_softedges_ostrel", "font_shadow_ostrel", "font_reflection_ostrel", "font_transform_ostrel", "BrowseSelect",
    "SlideSmartWidget", "NewSlideSmartWidget", "ChangeLayoutSmartWidget", "ChangePaste", "NewSlideGalleryOnThumbViewBottom",
    "NewSlideQuickBtnOnThumbViewBotton", "EndShow", "PodiumCommentZoomIn", "PodiumCommentZoomOut", "PlayAudioCurPage", "PlayAudioAcrossPage",
    "SlideShowFromCurrent", "SlideShowVideoExport", "TableStyleGallery", "RB_TableStyleOption", "RB_ClearTableStyle", "CT_StudentTools",
    "InsertHyperlinkAlwaysVisible", "SaveFile", "CT_File", "CT_SlideShow", "CT_WorkSpace" };

constexpr const char *WantedMenus[] = { "Slide Miniature Popup Menu", "Layout Miniature Popup Menu", "Master Miniature Popup Menu",
    "None Slide Miniature Popup Menu", "Section Miniature Popup Menu", "Slide Object in Slide Sorter Popup Menu", "Slide Background Popup Menu",
    "Text Edit Popup Menu", "TextBox Popup Menu", "Notes Pane Popup Menu", "Outline Popup Menu", "Table Cell Popup Menu", "Tables Popup Menu",
    "GuideLine Popup Menu", "Ruler Popup Menu", "Comment Popup Menu", "Ink Popup Menu", "Sound Popup Menu", "Video Popup Menu", "Svg Popup Menu",
    "Motion Path Popup Menu", "Motion Path Segment Popup Menu", "Motion Path Point Popup Menu", "Chart Area Popup Menu", "Org Chart Popup Menu",
    "Diagram Popup Menu", "JdeControl Popup Menu", "Picture Context Menu", "Word Art Context Menu", "Curve", "Connector", "OLE Object", "Shapes",
    "ActiveX Control", "Curve Segment", "Curve Point", "Curve Point For VML", "Rotate Mode", "Paint Brush Popup Menu",
    "More Options Popup Menu", "TabMenu Popup Menu", "TextEdit Floatbar", "TextEditSel Floatbar" };

/// Notes which commands anybody handles.
struct Handled : ICommandDispatcher {
    Handled()
    {
        for (const CommandInfo &command : allCommands()) {
            if (command.handler)
                ids.insert(command.id);
        }
        registerSlideControlCommands(this);
        registerShapeTreeCommands(this);
        KDgTxCmds().registerTo(this);
    }
    HRESULT RegisteCommand(ULONG id, ICommandHandle *) override
    {
        ids.insert(id);
        return S_OK;
    }
    QSet<ULONG> ids;
};

int s_faults = 0;

void fault(const QString &text)
{
    std::printf("%s\n", qUtf8Printable(text));
    ++s_faults;
}

/// Each has a handler or a word why not, and stands in the list for that.
void checkCommands(const Handled &handled)
{
    for (const CommandInfo &command : allCommands()) {
        const bool isHandled = handled.ids.contains(command.id), shouldBe = command.unhandled == WhyUnhandled::No;
        if (isHandled != shouldBe)
            fault(QString::fromUtf8(shouldBe ? "nobody handles %1: unhandled.inc wants a word why" : "%1 has a handler: its row goes from unhandled.inc to command_list.inc").arg(QLatin1String(command.name)));
    }
}

/// A button that only hands its number on stays grey when nobody takes it, and a misspelt one does nothing. Galleries and the
/// like do work themselves, and whoever wants a command by its name makes it work.
void checkButtons(const KCommands &commands)
{
    for (KCommand *command : commands.all()) {
        const CommandInfo *info = commandInfo(command->property("zavCmd").toString().toLatin1().constData());
        const char *kind = command->metaObject()->className();
        const bool handsOn = qstrcmp(kind, "KxLegacyTriggerCommand") == 0 || qstrcmp(kind, "KxIndexedLegacyTriggerCommand") == 0
            || qstrcmp(kind, "KxCheckBoxCommand") == 0 || qstrcmp(kind, "KxListCommand") == 0;
        if (info && handsOn && info->unhandled > WhyUnhandled::TakenByTool)
            fault(QStringLiteral("%1 is grey for ever: nobody handles %2").arg(command->commandName(), QLatin1String(info->name)));
        const bool isWanted = std::any_of(std::begin(WantedCommands), std::end(WantedCommands), [=](const char *name) { return command->commandName() == QLatin1String(name); });
        if (!info && !isWanted && typeid(*command) == typeid(KTriggerCommand))
            fault(QStringLiteral("%1 does nothing: no command is called so").arg(command->commandName()));
    }
}

/// Literals behind one another, with their quotes, are one text. JSON knows the same escapes.
QString textOf(QString literals)
{
    static const QRegularExpression seam(QStringLiteral(R"re((?<!\\)"\s+")re"));
    return QJsonDocument::fromJson('[' + literals.remove(seam).toUtf8() + ']').array().first().toString();
}

struct Speaker {
    QString place, context = QStringLiteral("vynostrel");
};

/// What the source says to people, and who says it: all that it has translated, and what reads like words in files whose
/// tables are translated row by row.
QMap<QString, Speaker> spokenTexts()
{
    const QString literals = QStringLiteral(R"re(((?:"(?:[^"\\\n]|\\.)*"\s*)+))re"), before = QStringLiteral(R"re((?:[^"';{}()]|\(\))*?)re");
    const QString call = QStringLiteral(R"re(\b(?:(?:tr|QT_TR_NOOP|NamedText(?:\s+\w+)?%1)\s*[({]|(?:translate|kCachedTr\w*|QT_TRANSLATE_NOOP)\("?(\w*)"?,))re")
        + before + literals + QStringLiteral("(?::") + before + literals + QStringLiteral(")?");
    // What translates for its file: "QString text(const char *source) { return QCoreApplication::translate("…", source); }".
    const QRegularExpression helper(QStringLiteral(R"re(\b(?:QString (\w+)|auto (\w+) = \[.*\])\(const char \*\w+(?:, (?!const char)[^)]*)?\))re"
                                                   R"re([^;{]*\{[^{}]*\b(?:translate\(\w*"?\w*"?, |tr\()[a-z]\w*[,)])re"));
    const QRegularExpression inTable(QStringLiteral(R"re((?:(?<!\()\{|[,?:])\s*)re") + literals), words(QStringLiteral("^&?[A-Z](?:[a-z&]+$|.* )")),
        comment(QStringLiteral("(?m)^\\s*//.*$")), byRow(QStringLiteral(R"re((?m)\btr\([a-z]|\baddRows\(|\bNamedText \w+\[|^ +NamedText \w+;)re")),
        contextOfRows(QStringLiteral(R"re(\btranslate\("(\w+)", [a-z])re"));
    const QDir root(QCoreApplication::applicationDirPath() + QLatin1String("/../../..")); // above build/release/bin
    QMap<QString, Speaker> texts;
    for (const char *folder : { "core", "vyn", "modules" }) {
        for (QDirIterator files(root.filePath(QLatin1String(folder)), { "*.cpp", "*.h", "*.inc" }, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            const QString path = root.relativeFilePath(files.next());
            QFile file(files.filePath());
            if (path.contains(QLatin1String("test")) || !file.open(QIODevice::ReadOnly))
                continue;
            const QString source = QString::fromUtf8(file.readAll()).remove(comment);
            QString helpers;
            for (auto found = helper.globalMatch(source); found.hasNext();) {
                const auto match = found.next();
                helpers += QLatin1Char('|') + match.captured(1) + match.captured(2);
            }
            for (auto found = QRegularExpression(call.arg(helpers)).globalMatch(source); found.hasNext();) {
                const auto match = found.next();
                for (const int text : { 2, 3 })
                    texts.insert(textOf(match.captured(text)), { path, match.captured(1) });
            }
            // The rows' kind may be told in the header.
            QFile header(files.filePath().replace(QLatin1String(".cpp"), QLatin1String(".h")));
            const bool hasTables = byRow.match(source).hasMatch() || (header.open(QIODevice::ReadOnly) && byRow.match(QString::fromUtf8(header.readAll())).hasMatch());
            Speaker rows { path };
            if (const auto context = contextOfRows.match(source); context.hasMatch())
                rows.context = context.captured(1);
            for (auto found = inTable.globalMatch(source); hasTables && found.hasNext();) {
                const QString text = textOf(found.next().captured(1));
                if (words.match(text).hasMatch())
                    texts.insert(text, rows);
            }
        }
    }
    return texts;
}

/// What people read, and the names of undo steps.
void checkTranslations(const KCommands &commands)
{
    const QMap<QString, Speaker> spoken = spokenTexts();
    if (spoken.isEmpty())
        fault(QStringLiteral("the source isn't above this program"));
    for (const QFileInfo &language : QDir(zrt::dirs::resources() + QLatin1String("/mui")).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString path = language.filePath() + QLatin1String("/texts.txt");
        if (!QFile::exists(path))
            continue;
        const TextTable texts(path);
        QMap<QString, Speaker> wanted = spoken;
        for (const KCommand *command : commands.all())
            wanted.insert(command->text(), { command->commandName() });
        for (const CommandInfo &command : allCommands())
            wanted.insert(QLatin1String(command.text), { QLatin1String(command.name) });
        for (auto text = wanted.constBegin(); text != wanted.constEnd(); ++text) {
            const bool hasWords = std::any_of(text.key().begin(), text.key().end(), [](QChar letter) { return letter.isLetter(); });
            if (hasWords && texts.translate(text->context.toUtf8().constData(), text.key().toUtf8().constData(), nullptr, -1).isEmpty())
                fault(QStringLiteral("%1 lacks “%2” (%3)").arg(path, text.key(), text->place));
        }
    }
}

/// The first command of the description that asks for keys gets them; another one would never run.
void checkKeys(const KCommands &commands, bool list)
{
    QMap<QString, KCommand *> taken;
    const auto work = [](KCommand *command) {
        const QString core = command->property("zavCmd").toString();
        return core.isEmpty() ? command->commandName() : core;
    };
    for (KCommand *command : commands.all()) {
        for (const QString &text : command->property("shortcut").toString().split(QLatin1Char(';'), Qt::SkipEmptyParts)) {
            const QString keys = QKeySequence(text.trimmed(), QKeySequence::PortableText).toString(QKeySequence::PortableText);
            KCommand *&first = taken[keys];
            if (!first)
                first = command;
            else if (work(first) != work(command))
                fault(QStringLiteral("%1 belongs to %2 and never runs %3").arg(keys, work(first), work(command)));
        }
    }
    for (auto entry = taken.constBegin(); list && entry != taken.constEnd(); ++entry)
        std::printf("%s: %s\n", qUtf8Printable(entry.key()), qUtf8Printable(work(entry.value())));
}

}

int main(int argc, char **argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    registerParts();
    KAppSkin::instance()->setMode(KAppSkin::Mode::Light);
    QIcon::setThemeName(QStringLiteral("breeze"));

    KxVynMainWindow window(&application, nullptr);
    KCommands commands(&window);
    QString path;
    window.ribbonDescriptionFile(path);
    commands.load(path);
    for (const QString &text : commands.faults())
        fault(text);

    for (const char *name : WantedCommands) {
        if (!commands.findCommand(QLatin1String(name)))
            fault(QStringLiteral("nothing is called %1").arg(QLatin1String(name)));
    }
    for (const char *name : WantedMenus) {
        if (!commands.menu(QLatin1String(name)))
            fault(QStringLiteral("there is no menu %1").arg(QLatin1String(name)));
    }
    const KIconLoader *icons = KIconLoader::instance();
    for (auto entry = icons->map().begin(); entry != icons->map().end(); ++entry) {
        if (!QIcon::hasThemeIcon(entry.value()))
            fault(QStringLiteral("map.ini: the icon theme has no %1").arg(entry.value()));
    }
    for (KCommand *command : commands.all()) {
        if (!command->iconName().isEmpty() && !command->isIconGuessed() && !icons->exists(command->iconName()))
            fault(QStringLiteral("%1 has no picture by the name %2").arg(command->commandName(), command->iconName()));
    }
    checkCommands(Handled());
    checkButtons(commands);
    checkTranslations(commands);
    checkKeys(commands, application.arguments().contains(QStringLiteral("--keys")));
    std::printf("%d commands, %d faults\n", commands.all().size(), s_faults);
    return s_faults ? 1 : 0;
}
