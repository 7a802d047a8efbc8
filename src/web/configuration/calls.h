#pragma once

#include <span>

#include "web/configuration/get_request.h"

// The calls by which a remote editor reads the configuration. Each reads its files afresh; one that
// is missing or damaged leaves its part of the answer empty.

// The first row whose group and name begin the path answers.
struct ConfigurationCall {
  // Whose right is asked: the system's, before the call runs, or one that the call asks for itself.
  enum Right { kSystem, kOwn };

  std::string_view group;
  std::string_view name;
  bool (*answer)(QDProcessHttpGetRequest& request);
  Right right = kSystem;
};
std::span<const ConfigurationCall> ConfigurationCalls();

bool GetCommSystem(QDProcessHttpGetRequest& request);
bool GetSystemConfiguration(QDProcessHttpGetRequest& request);

bool GetDiscriminators(QDProcessHttpGetRequest& request);
bool GetDiscriminator(QDProcessHttpGetRequest& request);
bool GetVariablesGroups(QDProcessHttpGetRequest& request);
bool GetCalendars(QDProcessHttpGetRequest& request);
bool GetEvents(QDProcessHttpGetRequest& request);

bool GetImages(QDProcessHttpGetRequest& request);
bool GetImage(QDProcessHttpGetRequest& request);
bool GetStyles(QDProcessHttpGetRequest& request);
bool GetReportInformation(QDProcessHttpGetRequest& request);
bool GetReportLayout(QDProcessHttpGetRequest& request);
bool GetScadaInformation(QDProcessHttpGetRequest& request);
bool GetScadaLayout(QDProcessHttpGetRequest& request);

bool GetPreferences(QDProcessHttpGetRequest& request);
bool GetAuthoritation(QDProcessHttpGetRequest& request);
