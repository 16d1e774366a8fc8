#pragma once
// Which runs ended without a word. The programs of the suite count their runs in the settings; whoever starts while none
// of them runs finds what is left over and tells those who watch usage on this machine. Nothing is sent.
#include <QString>
#include <QStringList>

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

/// From the names of the suite's executables; the main one counts when its command line says that it shows documents.
bool isDocumentProcess(const QStringList &commandLine);
int countSuiteProcesses();

/// At the start, beside everything else.
std::future<void> exceptExitWatch(int kind);
/// The program ends as it should, and its watch has ended.
void forgetRun(int kind);
