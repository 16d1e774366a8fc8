#pragma once
// Which runs ended without a word. The programs of the suite count their runs in the settings; whoever starts while none
// of them runs finds what is left over and tells those who watch usage on this machine, and the service "stability" where
// somebody has set its address.
#include <QString>
#include <QStringList>

#include <array>
#include <future>

/// The programs by number: texts, sheets, this one, PDF, OFD.
enum SuiteProduct { WriterProduct = 0, SheetsProduct = 1, VynProduct = 2, PdfProduct = 3, OfdProduct = 4, ProductCount = 5 };

struct ProductInfo {
    int rootId; ///< of its settings; RootNone for a number that no program has
    QString name;
};
ProductInfo productInfo(int kind);

/// Runs are counted once for all versions and once for this one.
enum ExitCounterMode { AnyVersion = 0, ThisVersion = 1 };
int readExitCounter(int kind, ExitCounterMode mode);
void writeExitCounter(int kind, int value, ExitCounterMode mode);
/// Notes this run. Answers how many former ones of the product ended badly, which only a program that runs alone can know.
int syncRunCounter(int kind, bool isSelf, bool isAlone, ExitCounterMode mode);

/// Programs of the suite note whether they work or wait. Whoever counts them removes the notes.
struct BusyCount {
    int busy = 0, idle = 0;
};
std::array<BusyCount, ProductCount> collectBusyStatus();
/// What other programs had called in earlier runs.
void clearApiInvoked(int kind);

/// Numbers alone: neither people nor documents nor this machine can be known from them.
struct StabilityReport {
    QString event;
    int kind = VynProduct;
    QString version;
    int runs = 0, crashes = 0, manyCrashes = 0, unhandled = 0;
    BusyCount others {};
};
/// Does nothing without runs, or where the setting "2019icdisable" of the suite forbids it.
void sendStabilityReport(const StabilityReport &report);

/// From the names of the suite's executables; the main one counts when its command line says that it shows documents.
bool isDocumentProcess(const QStringList &commandLine);
int countSuiteProcesses();

/// At the start, beside everything else.
std::future<void> exceptExitWatch(int kind);
/// The program ends as it should, and its watch has ended.
void forgetRun(int kind);
