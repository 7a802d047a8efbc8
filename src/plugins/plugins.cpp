#include "plugins/plugins.h"

#include "usrsupport/plugin.h"

// Whoever calls this links the library, and with it the entries of all its folders.
void InitializePlugins() { PluginEntry::RegisterAll(); }
