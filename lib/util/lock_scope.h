// The guard of a lock that has functions of its own, for a scope. It stands beside them, with what they are told:
//     using dma_guard = LockScope<dma_lock, dma_unlock, u32>;
#pragma once
#include <functional>
#include <tuple>

namespace mv {

template <auto lock, auto unlock, class... Which>
class LockScope {
  public:
    explicit LockScope(Which... which) : _which(which...) { std::invoke(lock, which...); }
    ~LockScope() { std::apply(unlock, _which); }
    LockScope(const LockScope&) = delete;
    LockScope& operator=(const LockScope&) = delete;

  private:
    std::tuple<Which...> _which;
};

}  // namespace mv
