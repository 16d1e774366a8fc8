#pragma once

class KVApplication;

/// After a crash: tells what the program was doing and offers the backups of what wasn't saved.
void offerLostWork(KVApplication *application);
/// While this program runs: when another one that ran beside it has ended unexpectedly since somebody asked last. True: people have it again.
bool offerWorkLostBeside(KVApplication *application);
