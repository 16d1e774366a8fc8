#pragma once
#include <QString>

class KVPresentation;

/// What a server learns of a print before it gives a code for it. Its address is the service "printCodes".
struct SyWatermarkInfo {
    QString fileName, operation = QStringLiteral("Print");
    int number = 1;
    QString date; ///< yyyy-MM-dd
};
SyWatermarkInfo buildWatermarkInfo(KVPresentation *presentation);

/// The code that the next printed pages carry, so that copies can be told apart. Waits for the server, if there is one;
/// empty when it gives none: people may print all the same.
QString getWMCodeFromSyServer(const SyWatermarkInfo &info);
