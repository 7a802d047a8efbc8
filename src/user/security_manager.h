#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "tools/string.h"
#include "tools/xml/xml_document.h"

// Who may do what: the users and profiles of Security.xcfg, and a built-in system user.
//
// There is one, and any thread may ask it. SetEnabled replaces what it knows, so it is called only
// while nobody asks: the web server is stopped.
class QDSecurityManager {
 public:
  // What a right is for. The name is the id or the name of the device, screen, report or event
  // service.
  enum ResourceType {
    kSystem = 1,  // the installation as a whole; every user has it
    kDevice = 2,
    kScreen = 3,
    kForce = 4,  // forcing from a screen
    kEvent = 5,
    kReport = 6,
    kDeviceForce = 7,
    kDeviceConfig = 8,
    // Added to the type of a device's right: the name is the device's id and nothing else. Users
    // choose the names, and one device's can be the id of another.
    kById = 0x100,
  };

  class QDResource {
   public:
    QDResource(int type, const QDWString& name) : type_(type), name_(name) {}
    int Type() const { return type_; }
    const QDWString& Name() const { return name_; }
    bool operator<(const QDResource& other) const {
      return type_ != other.type_ ? type_ < other.type_ : name_ < other.name_;
    }

   private:
    int type_;
    QDWString name_;
  };

  class QDProfile {
   public:
    explicit QDProfile(const QDWString& name) : name_(name) {}
    const QDWString& Name() const { return name_; }
    // Update() comes between adding and asking.
    void AddResource(const QDResource& resource) { resources_.push_back(resource); }
    void Update();
    bool CanAccessResource(const QDResource& resource) const;

   private:
    QDWString name_;
    std::vector<QDResource> resources_;
  };

  class QDUser {
   public:
    // The profiles belong to the manager.
    QDUser(const QDWString& name, const QDWString& password,
           const std::vector<const QDProfile*>& profiles)
        : name_(name), password_(password), profiles_(profiles) {}
    const QDWString& Name() const { return name_; }
    const QDWString& Password() const { return password_; }
    // Each event variable belongs to a device of its own, "R$EVE_Boiler"; one right, "R$EVE", is
    // for all.
    bool CanAccessResource(const QDResource& resource) const;

   private:
    QDWString name_;
    QDWString password_;
    std::vector<const QDProfile*> profiles_;
  };

  QDSecurityManager();
  QDSecurityManager(const QDSecurityManager&) = delete;
  QDSecurityManager& operator=(const QDSecurityManager&) = delete;

  static QDSecurityManager& Get();

  // While it is off, every right is granted.
  bool Enabled() const { return enabled_; }
  // Forgets all users and, to switch on, reads them anew. Returns `on`.
  bool SetEnabled(bool on);
  // Adds what the configuration folder holds. False, and only the system user known, when there is
  // no Security.xcfg that can be read.
  bool Load();

  // Null when nobody has exactly that name. Good until the next SetEnabled.
  const QDUser* User(const wchar_t* name) const;
  bool CanAccessResource(const QDResource& resource, const QDUser& user) const {
    return !enabled_ || user.CanAccessResource(resource);
  }
  bool CanAccessResources(std::span<const QDResource> resources, const QDUser& user) const;

  // Random numbers of this run of the program, for the nonces of the web server.
  uint32_t FirstServerValue() const { return server_values_[0]; }
  uint32_t SecondServerValue() const { return server_values_[1]; }

 private:
  void Reset();
  void CreateSystemUser();
  void LoadProfiles(const XmlNode& profiles);
  void LoadUsers(const XmlNode& security);
  const QDProfile* FindProfile(const QDWString& name) const;

  std::atomic<bool> enabled_ = false;
  // Sorted by name. Profiles are pointed to.
  std::vector<std::unique_ptr<QDProfile>> profiles_;
  std::vector<QDUser> users_;
  uint32_t server_values_[2];
};
