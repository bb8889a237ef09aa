// The library's entry point, and the layer that calls it where the system's loader knows of none.
#pragma once

namespace vorlinde {

enum class LoaderEvent { ProcessDetach, ProcessAttach };

// Runs when the library has been loaded, and before it is unloaded. True if the library can be used.
bool DllMain(LoaderEvent event);

}  // namespace vorlinde
