#pragma once

#include <cstdint>

// What gives an address to a network device that has none yet. Addresses are in network byte order.
// Failures leave their reason in errno; most often the process lacks the privilege.

// Whether it lies in the network of one of this machine's interfaces.
bool IsOnLocalNetwork(uint32_t address);

// The number of the interface through which the address is reached.
bool GetBestInterface(uint32_t address, unsigned& interface_index);

// Binds the address to a hardware address of 6 bytes on that interface, until it is deleted.
bool CreateIpNetEntry(unsigned interface_index, const uint8_t* hardware_address, uint32_t address);
bool DeleteIpNetEntry(unsigned interface_index, uint32_t address);
