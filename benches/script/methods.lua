local Account = {}
Account.__index = Account
function Account.new(start) return setmetatable({ balance = start }, Account) end
function Account:deposit(amount) self.balance = self.balance + amount end
function Account:read() return self.balance end
local account = Account.new(0)
local sum = 0
for i = 1, 5000000 do
    account:deposit(1)
    sum = sum + account:read()
end
print(sum)
