// The program "plim-keys": keeps a person's keys out of a window that came up without them, and brings them back to
// their own. Descriptor 3 is a socket to the host, with whose end it ends.

#include "Desktop/Keeper/KeyKeeper.h"

int main() { Desktop::keepKeys(3); }
