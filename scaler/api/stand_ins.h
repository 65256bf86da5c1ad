// Stands in for the scalers, which the card doesn't use yet. Whoever builds them deletes this.
#pragma once

namespace mv {

constexpr int scaler_container_init() { return 0; }  // else it failed

}  // namespace mv
