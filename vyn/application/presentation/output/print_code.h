#pragma once
#include <QString>

class KVPresentation;

/// What a server learns of a print before it gives a code for it. Its address is the service "printCodes".
struct SyWatermarkInfo {
    QString fileName, operation, secret, scope;
    int number = 1; ///< of the document, as offices count them
    QString date; ///< yyyy-MM-dd
    QString distributionUnit, receiveUnit, people, remark, secondRemark;
};
SyWatermarkInfo buildWatermarkInfo(KVPresentation *presentation);

/// What people said of their prints holds until the program ends; name and date are those of each print.
void setWatermarkInfo(const SyWatermarkInfo &info);
bool hasPrintCodes();

/// The code that the next printed pages carry, so that copies can be told apart. Waits for the server, if there is one;
/// empty when it gives none: people may print all the same.
QString getWMCodeFromSyServer(const SyWatermarkInfo &info);

/// Asks people for it. User data: a SyWatermarkInfo.
constexpr int PrintCodeDialog = 20610;
