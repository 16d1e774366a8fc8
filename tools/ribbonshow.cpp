// Shows the main window with its ribbon and commands that only say what they would do:
//     ribbonshow [--tab NAME] [--size WxH] [--dark] [--disabled] [--contexts] [--pane TYPE] [--dialog NAME] [--picture FILE]
// The formatting pane (24595) works on the shape in the first document.
// With --picture it writes what the window looks like and ends.
#include "core/app/application/application.h"
#include "core/app/application_for_tests.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/tab_command.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/symbol_dialog.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/format_pane.h"
#include "core/app/view/view_for_tests.h"
#include "core/app/window/sub_window.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/text_face.h"
#include "core/edit/selected_formats.h"
#include "core/text/text_range.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/shell/window/main_window.h"

#include <QCommandLineParser>
#include <QPainter>
#include <QSet>
#include <QTimer>

#include <cstdio>

namespace {

/// Every command is usable; those that were run once are checked.
class StandIn : public zbase::KFakeUnknown<IActionTarget> {
public:
    // Answer to StateEnabled for all commands alike; main clears it for --disabled.
    bool usable = true;

    // The upper 16 bits of code say which state is asked for, the lower 16 which command. States
    // without a case leave out untouched and still succeed.
    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        if (!out)
            return S_OK;
        ZVALUE &answer = *static_cast<ZVALUE *>(out);
        const uint32_t id = code & 0xFFFF;
        switch (code >> 16) {
        case StateVisible:
            answer = 1;
            return S_OK;
        case StateEnabled:
            answer = usable;
            return S_OK;
        case StateChecked:
            answer = m_on.contains(id);
            return S_OK;
        case StateValue:
            answer = id == 42024 ? 360 : NoValue;
            return S_OK;
        case StateText:
            // The string is allocated anew for each query and travels as a pointer inside the
            // integer answer. Nothing here keeps it, so only the receiver can free it.
            answer = reinterpret_cast<ZVALUE>(SysAllocString(id == 42023 ? u"Liberation Sans" : u""));
            return S_OK;
        default:
            return S_OK;
        }
    }
    // Acts as a toggle: remove() is false for an id that isn't in the set, which is then inserted.
    // The first run checks a command, the second clears it again.
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *) override
    {
        std::printf("run %u\n", unsigned(id));
        std::fflush(stdout);
        if (!m_on.remove(id))
            m_on.insert(id);
        return S_OK;
    }

private:
    // Ids run an odd number of times; Get answers StateChecked from it.
    QSet<uint32_t> m_on;
};

/// A shape that is selected.
struct Drawing {
    zbase::tv_stdptr<drawing::ShownDrawing> view = drawing::showDrawing();
    // Members are initialised in the order they are declared, so view has to stay above shape,
    // which is added to its document.
    drawing::AbstractShape *shape = view->document.add(drawing::ShapeRoundRect, { 0, 0, 5670, 3780 });
    zbase::tv_stdptr<IKShapeRange> range;

    // The click at 2000, 2000 lands inside the shape, which starts at 0, 0, and so selects it.
    // Only then can the range be taken from the selection.
    Drawing()
    {
        view->document.click(2000, 2000);
        range = selectedShapes(view.get());
        shape->setFill(drawing::Fill(drawing::Color(drawing::Color::Accent1)));
        shape->makeTextFrame();
        zbase::tv_stdptr<IKTextFrame> frame;
        zbase::tv_stdptr<IKTextRange> text;
        // Needs the frame made just above. If either call fails the shape simply stays without
        // text.
        if (SUCCEEDED(shape->GetTextFrame(frame.put())) && SUCCEEDED(frame->GetTextRange(text.put())))
            text->InsertText(u"Sample", 6, nullptr);
    }
};

// Built on the first call and kept until the program ends, so the pages, the pane and the dialogs
// all work on the same shape and range. The first call has to come after the application object
// exists, as it does in main.
Drawing *drawn()
{
    static auto *drawing = new Drawing;
    return drawing;
}

class Page : public KSubWindow {
public:
    using KSubWindow::KSubWindow;

private:
    // Reads the formats afresh at each paint instead of storing them, so a change made to the
    // shape shows up with the next repaint.
    void paintEvent(QPaintEvent *) override
    {
        KShapeSample sample;
        sample.shape = drawn()->shape->geometryType();
        // Each call overwrites the same fields, so with several items the last one decides what is
        // painted.
        formatTargetOf(drawn()->range.get())->read(FormatReach::AsSelected, [&](FormatItem &item) {
            sample.fill = item.fill();
            sample.line = item.line();
            sample.effects = item.effects();
            sample.scene = item.scene();
            sample.relief = item.shape3D();
            return S_OK;
        });
        QPainter painter(this);
        // The shape keeps its own size and is centred in the page; the white margin of 60 is
        // filled first so that it lies behind the sample.
        QRectF place(QPointF(), drawn()->shape->extents() / 9525);
        place.moveCenter(rect().center());
        painter.fillRect(place.adjusted(-60, -60, 60, 60), Qt::white);
        sample.paint(&painter, place);
    }
};

// The type is a template argument, so one class gives both options, with the label following from
// the type.
template <FormatOptionType Type>
class Option : public KxFormatOption {
public:
    using KxFormatOption::KxFormatOption;
    FormatOptionType type() const override { return Type; }
    const char *rawText() const override { return Type == FormatOptionText ? "Text Options" : "Shape Options"; }
};

class Pane : public KxFormattingTp {
public:
    using KxFormattingTp::KxFormattingTp;
    KxFormatOption *_createOption(FormatOptionType type) override
    {
        // The two instantiations are unrelated types, so one branch is cast to the common base to
        // give the conditional a single type.
        return type == FormatOptionText ? static_cast<KxFormatOption *>(new Option<FormatOptionText>(this)) : new Option<FormatOptionShape>(this);
    }
    // The options are built only while there are none, so later updates go straight to the base
    // class.
    bool _updateUi() override
    {
        if (options().isEmpty()) {
            for (const FormatOptionType type : { FormatOptionShape, FormatOptionText }) {
                KxFormatOption *option = _getOption(type);
                // Both options share the first two properties; the third is the text box for text
                // and the size for the shape.
                for (const FormatPropertyType property : { FormatPropertyFillLine, FormatPropertyEffects, type == FormatOptionText ? FormatPropertyTextBox : FormatPropertySize })
                    option->addProperty(option->getProperty(property));
                _addOption(option);
            }
            // The shape option was added first, so it is the one at 0. This has to follow the
            // loop, before which there is nothing to activate.
            setActiveOption(0);
        }
        return KxFormattingTp::_updateUi();
    }
};

class FormatCommand : public KxTpFormatCommand {
public:
    using KxTpFormatCommand::KxTpFormatCommand;
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // Static, so the pointer given to a pane stays valid however long the pane lives.
        static IFormatFactory factory;
        return new Pane(this, parent, &factory);
    }
};
// A global object: its constructor registers the command class before main starts to build the
// window.
KCommandRegistration<FormatCommand> formatCommand(u"KxVynFormatCommand");

/// Dialogs whose number is the program's.
template <class Base>
class Dialog : public Base {
public:
    using Base::Base;
    int dialogType() const override { return 0; }
};

// Gives null for any other name, and also when --dialog wasn't given, so callers have to check. A
// dialog that is made is initialised with the shared range before it is returned.
KxShellDialog *dialogOf(const QString &name, QWidget *parent)
{
    KxShellDialog *dialog = name == "symbol" ? static_cast<KxShellDialog *>(new KxSymbolDlg(parent))
        : name == "paragraph"                ? static_cast<KxShellDialog *>(new KxParagraphDlg(parent))
        : name == "hyperlink"                ? static_cast<KxShellDialog *>(new Dialog<KxHyperlinkDlg>(parent))
                                             : nullptr;
    if (dialog)
        dialog->initialize(drawn()->range.get(), nullptr, nullptr, nullptr);
    return dialog;
}

}

int main(int argc, char **argv)
{
    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    registerParts();
    QGuiApplication::setApplicationDisplayName(QStringLiteral("Presentation"));
    QCommandLineParser options;
    options.addOptions({ { "tab", "Tab to open.", "name" }, { "size", "Size of the window.", "WxH", "1280x800" }, { "dark", "The dark theme." },
        { "disabled", "Nothing can be used." }, { "contexts", "Show the tabs of all contexts." }, { "pane", "Task pane to open.", "type" },
        { "dialog", "symbol, paragraph or hyperlink.", "name" }, { "picture", "Write a picture and end.", "file" } });
    options.addHelpOption();
    // Ends the program by itself for --help and for options it doesn't know.
    options.process(application);
    // showHelp doesn't return; it exits with the code 1.
    if (!options.positionalArguments().isEmpty())
        options.showHelp(1);
    KAppSkin::instance()->setMode(options.isSet("dark") ? KAppSkin::Mode::Dark : KAppSkin::Mode::Light);

    TestCoreApplication core;
    core.view = drawn()->view.get();
    application.setCoreApplication(&core);
    // Declared before the window and so destroyed after it, which keeps the pointer given to the
    // window valid for the window's whole life.
    StandIn target;
    target.usable = !options.isSet("disabled");
    KxVynMainWindow window(&application, nullptr);
    window.Set_ActionTarget(&target);
    application.addMainWindow(&window);
    // Both pages paint the one shared shape; they differ only in their titles.
    for (const char *name : { "Quarterly Report.pptx", "Untitled 1" }) {
        auto *page = new Page(&window);
        page->setWindowTitle(name);
        window.getMdiArea()->addSubWindow(page);
    }
    // "1280x800" gives 1280 and 800. A part that is missing or no number becomes 0.
    const QStringList size = options.value("size").split('x');
    window.resize(size.value(0).toInt(), size.value(1).toInt());
    window.show();
    // Run once after the window is shown and again just before the picture, so that the chosen tab
    // and the context tabs hold whatever idle work has done in between.
    const auto arrange = [&] {
        for (KCommand *command : window.commands()->all()) {
            if (options.isSet("contexts") && qobject_cast<KxContextCategory *>(command))
                command->setVisible(true);
        }
        if (options.isSet("tab"))
            window.headerBar()->setCurrentTab(options.value("tab"));
    };
    arrange();
    if (options.isSet("pane")) {
        // A type that is no number is looked up as 0; without a pane for the type nothing is
        // opened.
        KxTaskPaneApiAdapter *pane = window.taskpaneContainer()->getItem(options.value("pane").toInt());
        if (pane) {
            // The pane gets its range before it is activated, so it has something to show from the
            // start.
            pane->Set_ObjParam(drawn()->range.get());
            pane->Activate();
        }
        // A page reads the shape only while painting, so the current one is repainted every 200 ms
        // to show what the pane changed. The timer belongs to the window and ends with it.
        auto *repaint = new QTimer(&window);
        QObject::connect(repaint, &QTimer::timeout, window.getMdiArea(), [&window] { window.getMdiArea()->currentSubWindow()->widget()->update(); });
        repaint->start(200);
    }
    KxShellDialog *dialog = dialogOf(options.value("dialog"), &window);
    if (dialog)
        dialog->show();
    if (options.isSet("picture")) {
        // Fires only once exec() runs the event loop. The lambda refers to locals of main, which
        // are still alive because main waits in exec().
        QTimer::singleShot(300, &window, [&] {
            // The order matters: idle updates first, then the tabs, then the events these caused,
            // and only then the grab. It takes the dialog if one is open, otherwise the window,
            // and quitting afterwards ends exec().
            KxApplication::ForceIdle();
            arrange();
            QApplication::processEvents();
            (dialog ? static_cast<QWidget *>(dialog) : &window)->grab().save(options.value("picture"));
            application.quit();
        });
    }
    return application.exec();
}
