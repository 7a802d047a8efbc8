#pragma once

// Turns each tariff in braces, "..\CFG\TARIFS\<name>.TRF", into a discriminator of the
// configuration folder with its index. One of that name is replaced; the old files stay.
void TariffQDCfgFile2DiscriminatorXml();
