#include "app/services.h"

const std::vector<RunModeService>& RunModeServices() {
  static const std::vector<RunModeService> services;
  return services;
}
