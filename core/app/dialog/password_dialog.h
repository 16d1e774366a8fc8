#pragma once
struct IROStringsMap;

enum KPasswordBoxId { OpenPasswordBox = 0x3006, ModifyPasswordBox = 0x3009, OpenPasswordAgainBox = 0x3010 };
enum { PasswordGiven = 1, PasswordCancelled = 2, PasswordReadOnly = 7 };
inline bool isPasswordBox(int id)
{
    return id == OpenPasswordBox || id == ModifyPasswordBox || id == OpenPasswordAgainBox;
}

/// Asks for the password of the file "PathFileName". The answer holds "Password" and comes with a reference.
int runPasswordDialog(int id, IROStringsMap *parameters, IROStringsMap **answer);
